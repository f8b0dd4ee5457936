/** The chapters of the book "drop-story": a title, then one paragraph a line. */
export const STORY = `
The Bucket Comes Up Empty
On the first morning of May, Tara let the bucket down into the well and waited for the splash. It did not come. There was only a dull knock, like a knuckle on a door.
She pulled the rope up, hand over hand. In the bucket lay a little wet sand and one surprised beetle.
“Dadi,” she called, “somebody has taken our water!”
Her grandmother came and looked over the edge for a long time. “When I was your age,” she said, “we could reach it with a rope as long as a sari. Every year we have tied on another piece. Now there is nothing left to reach.”
That day they walked to the hand pump of the next village. It took an hour to go, an hour to wait and more than an hour to come back, because full pots are slow. Tara missed school, and she was cross about it all the way home.

Where Did the Rain Go?
“It rained so much last year,” Tara told her teacher. “The lane was a river. Where is all that water now?”
Miss Akhtar did not answer. She took two trays, filled both with earth and propped them up on a brick. One was bare and stamped hard. In the other grew a piece of grass from behind the school. Then she gave Tara a can and said, “Be the monsoon.”
From the bare tray the water shot off at once, brown with mud. From the grassy tray came nothing at all. Only much later did a few clear drops creep out at the bottom.
“Which tray is our hill?” asked Miss Akhtar.
Everybody turned to the window. The hill stood there in the heat, as bald as an egg. Nobody needed to say it.

The Old Wall
On Sunday Tara and her friend Imran followed the dry bed of the stream uphill. They wanted to see the road by which the rain had run away.
Halfway up, Imran stubbed his toe on a square stone. Beside it lay another, and another, in a row right across the stream. In the middle the row was broken.
“That is the dam that my father built,” said Dadi in the evening. “Behind it stood a pond until the winter. Then the pump came, and we thought that we needed no pond. When the wall broke, nobody mended it.”
“But the pond was up there, and our well is down here,” said Tara.
“Water has stairs that we cannot see,” said Dadi.

Forty Pairs of Hands
Tara carried the two trays to the village meeting. Her knees shook, but she was the monsoon once more, in front of everyone. The farmers watched the brown water run over the floor. “That is my field,” one of them said quietly.
They began on Monday, before the sun was hot. The strong ones rolled stones and the small ones stuffed clay into the cracks. Class 7 dug trenches along the side of the hill and planted two hundred neem and tamarind trees below them.
It took nineteen days. Then there was nothing to do but look at the sky.
The rain came at night, in the third week of June. In the morning the whole village climbed the hill under sacks and umbrellas. Behind the wall lay a pond the colour of tea, and a frog had already moved in.

The Splash
By October the pond had shrunk to a puddle. “All that work,” said Imran, “and it leaks!”
“It is meant to leak,” said Tara. “It is going down the stairs.”
Every month she let a stone down into the well on a string and wrote the length into her notebook. Eleven metres in July. Eight in September. Six in November. In the hot months the string grew longer again, and she hardly dared to measure.
On the first morning of May she took the bucket and went out alone. She let the rope run through her fingers and held her breath.
From deep below, cool and round and clear, came the splash.
Tara filled two pots, washed her face and was the first at school.
`;
