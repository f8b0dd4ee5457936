/** A page of the reader. Its bars are drawn as a chart. */
export interface ReaderPage {
  /**
   * The first line of a block in `PAGES`. It is not checked: a stray empty line before it would
   * become the title and push every later field down by one.
   */
  title: string;
  /**
   * The parser always puts two paragraphs here, in the order of the text, although the type would
   * allow more. Each has to be a single line in `PAGES`, however long, because a line break would
   * turn its rest into the next field.
   */
  text: string[];
  /**
   * The caption of the chart with its unit in brackets, as in "Rain in Amrapur (millimetres)". The
   * unit is not split off, so the bars carry bare numbers. Commas are fine in a caption, but a
   * colon with a space after it would end it too early.
   */
  chart: string;
  /**
   * The bars keep the order in which they are written, which matters for months and weekdays.
   * Values may be 0, as for Friday's rain or boiled water, and reach 225000 for the school's roof,
   * so one fixed scale can't serve all pages. In `PAGES` they are written without thousands
   * separators, because `Number('1,200')` is `NaN`.
   */
  bars: [name: string, value: number][];
  /**
   * This line is taken whole. Unlike the line of the chart it may hold colons, and several do, as
   * in "Take out one glass: that is all the fresh water."
   */
  activity: string;
  /**
   * Some questions are answered from the bars, so a changed number changes the answer too. The
   * months in Amrapur add up to 930 millimetres and the week at the gauge to 82. Meena uses 70
   * litres a day, thus 490 a week, and the last page builds on that: the hut's 15000 litres last
   * her about 214 days.
   */
  questions: string[];
}

/** title, two paragraphs, the chart (caption: name = value; …), something to try, questions (divided by "|") */
const PAGES = `
A Blue Planet
Seen from space, the earth is blue. Water covers more than two thirds of it. Why, then, do people walk for hours to fill a pot? Because nearly all of that water is sea water, too salty to drink and too salty for crops.
Most of the fresh water is frozen near the poles and on high mountains. Most of the rest lies hidden under the ground. All the rivers and lakes of the world together hold only a very small share.
If all the earth's water filled a bucket of 10 litres (millilitres): Seas = 9750; Ice = 172; Groundwater = 75; Lakes, rivers and the rest = 3
Fill a bucket with ten litres. Take out one glass: that is all the fresh water. From the glass take half a teaspoon: that is every lake and river.
Why can we not water a field from the sea? | Where is most of the fresh water?

One Substance, Three Forms
Ice, water and vapour look like three different things, yet they are one substance. Below 0 °C water is solid and keeps its shape. Warmed, it melts and takes the shape of its pot. At 100 °C it boils and turns quickly into vapour.
Vapour is a gas, and nobody can see it. The white mist above a kettle is vapour that has already cooled into tiny drops. Each of these changes can be undone: take the heat away, and vapour becomes water, and water ice.
How warm is it? (degrees Celsius): Melting ice = 0; Well water = 24; Your body = 37; Boiling water = 100
Mark the level of the water in a plastic bottle and leave it in a freezer overnight. Is the ice above or below your mark?
What do we call the change from ice to water? | Why does ice float?

Water Goes Up
A wet shirt dries on the line, and a puddle is gone by noon. The water has not been destroyed. It has become vapour and mixed with the air. We call this evaporation. It goes on all the time, long before water boils.
Heat, wind and a wide surface make evaporation faster. Plants add to it: their roots draw water from the soil, and their leaves give it off through tiny openings. This is called transpiration.
Time that a wet handkerchief took to dry (minutes): Spread in sun and wind = 12; Spread in the sun = 20; Spread in the shade = 55; Folded in the shade = 180
Tie a clear bag round a leafy twig in the morning. Look at it after lunch. Where have the drops come from?
Why do we spread clothes out to dry them? | Why does sweating cool you?

How Clouds Are Made
Warm, moist air rises, and the higher it goes the colder it becomes. Cold air cannot hold as much vapour as warm air. The vapour gathers on specks of dust and forms droplets. We call this condensation.
A cloud is a crowd of such droplets, so light that they float. When they bump into each other they join. About a million of them make one raindrop, and that is too heavy to stay up.
Vapour that a cubic metre of air can hold (grams): At 0 °C = 5; At 10 °C = 9; At 20 °C = 17; At 30 °C = 30
Dry the outside of a steel tumbler and fill it with very cold water. Wait five minutes, then touch the outside.
Why is grass wet on a clear winter morning? | How are fog and clouds alike?

The Monsoon
In summer the land becomes much hotter than the sea. The hot air over the land rises, and moist air from the sea flows in to take its place. This wind is the monsoon. Where hills force it upwards, it cools and drops its rain.
In our state, four months bring nearly all the rain of the year. Whatever we drink in April fell the summer before. That is why our ancestors dug ponds, tanks and stepwells wherever they settled.
Rain in Amrapur (millimetres): January to May = 45; June = 140; July = 290; August = 250; September = 150; October to December = 55
Ask an old person how people used to tell that the rains were near. Write down three signs, and test them this year.
How much rain falls in Amrapur in a year? | Which side of a hill gets more rain?

Measuring the Rain
Rain is measured as a depth. Ten millimetres of rain means that the water would stand ten millimetres high on flat ground if none ran off, sank in or dried up. One millimetre on one square metre is exactly one litre.
A rain gauge is a vessel with straight sides and a funnel. It stands in the open, away from roofs and trees, and is read and emptied at the same hour every morning.
A week at our school's gauge (millimetres): Monday = 4; Tuesday = 18; Wednesday = 42; Thursday = 11; Friday = 0; Saturday = 7
Measure the length and the width of your classroom. Work out how many litres fell on its roof on Wednesday.
Why must the sides of a gauge be straight? | How much rain fell in the whole week?

Streams and Rivers
Rain that cannot sink in runs downhill. Trickles join to make streams, and streams join to make a river. All the land that sends its water to one river is the catchment of that river.
On bare ground the water runs fast and takes the good soil with it. Grass and trees break the fall of the drops and slow them down. A river from wooded hills floods less in July, and still flows in March.
Of 100 litres of rain, this much runs off (litres): Forest = 10; Grassland = 20; Ploughed field = 40; Paved street = 90
After the next shower, follow the water from your school yard as far as you safely can. Draw a map of its way.
Why is a river brown after heavy rain? | Why do towns flood so quickly?

The Water Under Our Feet
Soil and rock are full of small gaps. Rain trickles down through them until it meets a layer that it cannot pass, and fills the gaps above that layer. This is groundwater. Its upper level is called the water table.
A well is a hole that reaches below the water table. The table rises after the rains and sinks in the dry months. If we pump out more than the rain puts back, it sinks from year to year, and the shallow wells fail first.
Depth to the water in the school's well (metres): January = 6; March = 8; May = 11; July = 7; September = 3; November = 4
Fill a glass with pebbles and sand. Pour in water slowly and watch from the side. Find the water table, then dig a well with a spoon.
In which month is the water table lowest? | Why does paving a yard harm a well?

Water for Our Food
Far more water goes to the fields than to all our homes together. A crop drinks from the day it is sown until the harvest, and some crops are much thirstier than others. Millets grow where rice would wither.
When a field is flooded, much of the water evaporates or drains away unused. Sprinklers lose less. Drip pipes, which wet only the soil at the roots, lose least. A cover of straw keeps the soil moist for longer.
Water that a crop needs in its season (millimetres): Millet = 350; Wheat = 500; Cotton = 800; Rice = 1200; Sugar cane = 2000
Water two pots of soil equally and cover one with dry leaves. After three days, push a finger into each.
Which crop would you sow in a dry district? | Why is it wise to water in the evening?

Safe to Drink
Clear water is not always clean water. The germs that cause diarrhoea, typhoid and cholera are far too small to see. They get into water from drains, from animals and from unwashed hands.
Letting water stand and straining it removes the mud, but not all the germs. To kill them, bring the water to a rolling boil for one minute. Keep it covered, and take it out with a ladle that has a long handle.
Samples with germs, of 20 that our class tested: Pond = 20; Open well = 13; Hand pump = 4; Boiled and covered = 0
Make a filter from a bottle, cloth, sand and gravel. Pour muddy water through it. Do not drink the result: explain why not.
Why should a latrine be far from a well? | What does boiling do that straining does not?

Where Does Our Bucket Go?
We drink only two or three litres a day, but we use many times as much. Most of it goes for bathing, washing and the toilet. A tap that drips once a second wastes more than a bucket every day.
Much water can be used twice. What has rinsed rice and vegetables is good for plants. What has rinsed clothes can wash the floor. Saving water also saves the work of those who carry it.
What Meena uses in a day (litres): Drinking = 3; Cooking = 5; Dishes = 8; Clothes = 14; Toilet = 20; Bathing = 20
Count the buckets that your family uses on one day. Draw a chart like the one above, and agree on one way to use less.
How many litres does Meena use in a week? | Which of her water could be used twice?

Catch the Rain Where It Falls
Every roof is a catchment. A gutter and a pipe lead its rain into a covered tank. The first shower, which washes the roof, is let out. What the tank cannot hold goes into a pit of stones and sand, and from there into the ground.
In the fields, low banks and small dams do the same work. They make running water walk, and walking water stop and sink in. The water cycle brings us the same water again and again. How much of it stays with us is in our hands.
What a roof can gather in a year in Amrapur (litres): Hut = 15000; House = 45000; Health centre = 90000; School = 225000
Walk round your school and find the best place for a tank. Draw your plan and show it to the head teacher.
Why is the first shower let out? | For how many days would the hut's water last Meena?
`;

/**
 * `trim` removes the line break after the opening backtick, which would otherwise give the first
 * page an empty title. Pages are divided by exactly one empty line: with two, the next page would
 * begin with a line break, and one that holds a space would not divide at all. The parsing runs
 * once, on import, so a badly formed block can stop every module that imports the pages.
 */
export const readerPages: ReaderPage[] = PAGES.trim()
  .split('\n\n')
  .map((page) => {
    // The six lines are told apart by their position alone. A seventh would be dropped without
    // notice. With fewer than six, `questions` is undefined and its `split` throws, so a forgotten
    // line is noticed at once.
    const [title, first, second, figures, activity, questions] = page.split('\n');
    // The line is cut in three steps: at the colon, at the semicolons and at the equals signs,
    // each with its spaces. "Melting ice = 0; Well water = 24" becomes `[['Melting ice', 0],
    // ['Well water', 24]]`. Commas don't divide, so "Lakes, rivers and the rest" stays one name.
    // Without a colon `bars` is undefined and the import throws, but a bar without " = " passes
    // quietly with `NaN` as its value.
    const [chart, bars] = figures.split(': ');
    return {
      title,
      text: [first, second],
      chart,
      bars: bars.split('; ').map((bar) => [bar.split(' = ')[0], Number(bar.split(' = ')[1])]),
      activity,
      questions: questions.split(' | '),
    };
  });
