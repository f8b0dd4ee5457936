/**
 * The textbooks, written as outlines:
 *
 *   == id | title | framework | medium | class | subject | code
 *   -- a chapter (--- a part of it, ---- a part of that)
 *   id | kind | title | text | question | right answer; wrong answer; wrong answer
 *   id | play | title | text, for a lesson that is written out in content/lessons/
 *   + a further question of that lesson | its answers
 *   >> id of a lesson that stands in an earlier book
 *   ? a lesson of no chapter, which searches find
 *   ?? a lesson of no chapter, which only a link leads to
 *   ~~ a lesson of no chapter, which only its identifier leads to
 *
 * `code` is the first part of the codes printed in the book: "SC6E" gives SC6E00 on the cover, SC6E01 in chapter 1.
 * The kinds of lessons are listed in content/payloads.ts. A chapter without lessons is one that is still being written.
 */
export const BOOKS = `
== english1 | Sunny Days | vasantpur-board | english | class1 | english | EN1E
-- Hello, Friend
good-morning | mp4 | Good Morning Song | The sun is up. We say good morning to our mother, our teacher and our friends. | When do we say “good morning”? | When the day begins; When we go to bed; When we eat dinner
colours | play | Colours Around Us | A leaf is green. The sky is blue. A ripe mango is yellow. | What colour is a leaf? | Green; Blue; Red
-- My Family
grandmother | epub | Ravi and His Grandmother | Ravi helps his grandmother carry water. She tells him a story under the neem tree. Ravi falls asleep with a smile. | Who tells the story? | Grandmother; Ravi; The teacher
-- Things That Grow
seed-story | play | A Seed Wakes Up | Read along with the voice: a seed sleeps, drinks the rain and grows into a tree.

== maths2 | Joyful Numbers | vasantpur-board | english | class2 | mathematics | MA2E
-- Counting Things
counting | mp4 | Count to Ten with Marbles | We put the marbles in a row and touch each one as we count. The last number tells how many there are. | Which number comes after 7? | 8; 6; 9
number-line | web | Jump on the Number Line | A frog sits on 3. It jumps 4 steps to the right and lands on 7. | Where does the frog land when it jumps 2 steps from 5? | 7; 3; 6
ladoo-box | play | Ladoos in a Box | Count ladoos, pack them into a box and find out who has the most.
-- Shapes at Home
shapes | h5p | Find the Shape | A wheel is a circle. A slice of watermelon looks like a triangle. A window is a rectangle. | Which shape is a wheel? | A circle; A triangle; A square
shapes-around | play | Shapes All Around | Wake nine shapes with your finger, draw a kite and find shapes behind the doors.

== evs3 | My World Around Me | vasantpur-board | english | class3 | environmentalstudies | EV3E
-- Plants and Birds
leaves | pdf | A Book of Leaves | Collect five fallen leaves. Press them between two sheets of newspaper for a week. Then paste them here and write the names of their trees. | Which leaves should you collect? | Fallen ones; Young green ones; The largest of the plant
birds | webm | Birds of Our Village | The parrot has a curved beak and cracks nuts. The duck has a flat beak and sifts mud. A beak shows what a bird eats. | What does a beak tell us? | What the bird eats; How old the bird is; Where the bird was born
plant-gifts | play | What Plants Give Us | Seven questions on the food, cloth and wood that we get from plants.
-- Water Is Precious
save-water | play | Every Drop Counts | A dripping tap fills a bucket in one day. Close it well, and tell an adult when it keeps dripping. | What should you do with a dripping tap? | Close it well; Leave it; Open it more
-- Festivals We Share

== maths5 | Maths in Daily Life | vasantpur-board | english | class5 | mathematics | MA5E
-- At the Market
market-sums | pdf | Shopping with 100 Rupees | Meena buys 2 kg of onions at 30 rupees a kilogram and a bunch of coriander for 10 rupees. She pays with a note of 100 rupees. | How much money does Meena get back? | 30 rupees; 40 rupees; 70 rupees
fractions | play | Sharing a Chapati | Cut a chapati into four equal parts. Each part is one fourth. Two such parts make one half. | How many fourths make one half? | Two; Three; Four
-- Long and Heavy
measuring | quiz | How Long, How Heavy? | There are 100 centimetres in a metre and 1000 grams in a kilogram. | How many grams are there in 2 kilograms? | 2000; 200; 20
+ How many centimetres are there in half a metre? | 50; 5; 500
+ Which is heavier? | 1 kilogram; 900 grams; 100 grams
-- Area and Boundary
rangoli | h5p | Squares of a Rangoli | A rangoli covers 4 rows of 5 squares. Its area is 4 times 5, that is 20 squares. | What is the area of 3 rows of 6 squares? | 18 squares; 9 squares; 36 squares

== science6 | Exploring Science | vasantpur-board | english | class6 | science | SC6E
-- Where Our Food Comes From
field-to-plate | mp4 | From Field to Plate | Farmers sow rice when the rains begin. After four months they harvest it, and the mill takes off the husk. | What does the mill take off the rice? | The husk; The root; The leaf
food-groups | pdf | What Is in My Lunch? | Rice and chapati give us energy. Dal, eggs and milk help us grow. Vegetables and fruit keep us healthy. | Which food helps us grow? | Dal; Sugar; Oil
-- Fun with Magnets
magnets | play | Magnets All Around | A magnet pulls iron and steel. It has two poles, north and south. Like poles push each other away. | Which of these does a magnet pull? | An iron nail; A plastic spoon; A paper boat
compass | web | Make Your Own Compass | Stroke a needle thirty times with a magnet, always in the same direction. Lay it on a piece of cork that floats in water. It turns until it points north. | Where does the needle point? | To the north; To the sun; To the water
-- Light and Shadows
shadows | webm | Why Shadows Grow | In the morning and in the evening the sun stands low, and shadows are long. At noon they are short. | When is your shadow shortest? | At noon; In the morning; In the evening
?? quiz-week | quiz | Quiz of the Week: Planets | Eight planets travel around the sun. The largest of them is Jupiter. | How many planets travel around the sun? | Eight; Seven; Twelve
+ Which planet is the largest? | Jupiter; Mars; The earth
+ What do the planets travel around? | The sun; The moon; The pole star
light-check | quiz | Light and Shadow: Check Yourself | Light travels in straight lines. An object that stops it throws a shadow. | How does light travel? | In straight lines; In circles; In waves of water
+ Which of these throws a dark shadow? | A wooden door; Clear glass; Clean air
+ On which side of a tree is its shadow? | Away from the sun; Towards the sun; On every side

== social7 | Our Past and Our People: Kingdoms, Villages and Trade Routes from the Eighth to the Eighteenth Century | vasantpur-board | english | class7 | socialscience | SO7E
-- Kingdoms and Villages
trade-routes | pdf | Old Trade Routes | Traders carried salt, cotton and spices over hundreds of kilometres. They rested in walled inns with a well in the middle. | Where did the traders rest? | In walled inns; In palaces; On their ships
-- A River and Its Plain
river | epub | A River's Journey to the Sea | A river begins as snow in the mountains. On its way it brings fine soil to the fields. At the end it divides into many arms and meets the sea. | What does a river bring to the fields? | Fine soil; Salt; Snow
-- How a Village Is Governed
panchayat | play | A Day at the Panchayat | The villagers elect the members of their panchayat. It decides on wells, roads and street lamps. | Who elects the panchayat? | The villagers; The traders; The teacher

== science8 | Exploring Science Further | vasantpur-board | english | class8 | science | SC8E
-- The Living Cell
cell | h5p | Inside a Cell | Every living thing is made of cells. The nucleus guides the work of the cell. | Which part guides the work of the cell? | The nucleus; The wall; The water
-- Force and Pressure
pressure | pdf | Why a Sharp Knife Cuts Better | Pressure is force divided by area. A sharp edge has a small area, so the same force gives a greater pressure. | What makes the pressure of a sharp knife great? | Its small area; Its weight; Its colour
-- Sound
sound | mp4 | How Sound Reaches Us | A drum skin moves to and fro and pushes the air. The push travels through the air to our ears. | What carries the sound of a drum to us? | The air; The light; The ground alone

== maths8 | Numbers and Shapes | vasantpur-board | english | class8 | mathematics | MA8E
-- Squares and Square Roots
squares | web | The Pattern of Square Numbers | 1, 1 + 3, 1 + 3 + 5: the sum of the first odd numbers is always a square number. | What is 1 + 3 + 5 + 7? | 16; 15; 9
-- Equations
balance | play | Keep the Balance | An equation is like a balance. What you do on one side, you must do on the other side as well. | If x + 5 = 12, what is x? | 7; 17; 5

== english8 | New Voices | vasantpur-board | english | class8 | english | EN8E
-- Watch and Retell
rabbit | youtube | Watch and Retell: The Big Rabbit | Watch the film without sound. Then tell the story to a friend in ten sentences. | How many sentences may your story have? | Ten; Two; Fifty
-- Writing Letters
letter | pdf | A Letter to the Editor | Begin with the place and the date. Say in the first sentence what you write about. End with a suggestion. | What does a good letter end with? | A suggestion; A joke; The date

== science10 | Science for Tomorrow | vasantpur-board | english | class10 | science | SC0E
-- Chemical Reactions
rust | pdf | Why Iron Rusts | Iron rusts when air and water reach it together. Paint and oil keep them away. | What does iron need to rust? | Air and water; Only air; Only water
-- Electricity
circuit | play | A Simple Circuit | A lamp glows only when the circuit is closed. A switch opens and closes it. | When does the lamp glow? | When the circuit is closed; When the switch is open; Always
-- Our Environment

== tanks7 | Tanks and Ponds: Some Lessons Can't Be Downloaded | vasantpur-board | english | class7 | science | TA7E
-- Saving Every Drop
>> save-water
>> drip
-- From Other Schools
tank-unknown | pdf | Our School's Rain Tank | The roof of our school fills a tank of 20,000 litres. It lasts until February. | What fills the tank? | Rain from the roof; A lorry; The river
tank-no-package | pdf | Cleaning the Village Pond | Before the rains we dig the silt out of the pond. The farmers spread it on their fields. | Where does the silt go? | On the fields; Into the well; On the road
tank-breaks | pdf | A Soak Pit at the Hand Pump | We filled a pit with stones and sand. Spilt water now sinks in, and the puddle is gone. | What is in the pit? | Stones and sand; Clay; Plastic

== hindi1 | मीठे बोल | vasantpur-board | hindi | class1 | hindi | HI1H
-- स्वरों से दोस्ती
swar | mp4 | स्वरों का गीत | अ से अनार, आ से आम, इ से इमली। आओ, मिलकर गाएँ। | “आ” से कौन-सा फल है? | आम; इमली; अनार
-- मेरी पहली कहानी
chidiya | epub | चिड़िया और दाना | एक चिड़िया को चावल का दाना मिला। उसने आधा दाना अपनी सहेली को दिया। दोनों ने मिलकर गीत गाया। | चिड़िया ने आधा दाना किसे दिया? | अपनी सहेली को; किसान को; बिल्ली को

== ganit3 | गणित की दुनिया | vasantpur-board | hindi | class3 | mathematics | MA3H
-- जोड़ और घटाव
jod | play | मेले में जोड़ | मुन्नी ने 12 रुपये के गुब्बारे और 8 रुपये की चूड़ियाँ ख़रीदीं। उसने कुल 20 रुपये दिए। | मुन्नी ने कुल कितने रुपये दिए? | 20 रुपये; 4 रुपये; 18 रुपये
-- घड़ी और समय
ghadi | h5p | घड़ी देखना सीखें | छोटी सुई घंटे बताती है। बड़ी सुई मिनट बताती है। | घंटे कौन-सी सुई बताती है? | छोटी सुई; बड़ी सुई; कोई नहीं

== paryavaran4 | अपना आस-पास | vasantpur-board | hindi | class4 | environmentalstudies | EV4H
-- पानी की कहानी
boond | webm | बूँद का सफ़र | सूरज की गरमी से पानी भाप बनता है। भाप ठंडी होकर बादल बनती है। बादलों से बारिश होती है। | भाप ठंडी होकर क्या बनती है? | बादल; मिट्टी; पत्थर
pani-bachao | pdf | पानी बचाने के तरीक़े | नल को कसकर बंद करो। नहाने के लिए बाल्टी और मग लो। सब्ज़ी धोने का पानी पौधों में डालो। | सब्ज़ी धोने का पानी कहाँ डालें? | पौधों में; सड़क पर; कुएँ में
-- पेड़ हमारे मित्र
ped | web | पेड़ के हिस्से | जड़ पेड़ को थामती है और पानी खींचती है। तना पानी को पत्तियों तक पहुँचाता है। | पानी को पत्तियों तक कौन पहुँचाता है? | तना; फूल; फल

== hindi6 | नई राह | vasantpur-board | hindi | class6 | hindi | HI6H
-- कहानी
lakadhara | epub | ईमानदार लकड़हारा | लकड़हारे की कुल्हाड़ी नदी में गिर गई। नदी की देवी ने उसे सोने की कुल्हाड़ी दिखाई। उसने कहा, “यह मेरी नहीं है।” देवी ने प्रसन्न होकर उसे दोनों कुल्हाड़ियाँ दे दीं। | कुल्हाड़ी कहाँ गिरी? | नदी में; कुएँ में; जंगल में
-- कविता
baarish | pdf | बारिश आई | बारिश आई, बारिश आई, काग़ज़ की हमने नाव बनाई। नाव चली जब छम-छम पानी, मन में जागी नई कहानी। | नाव किससे बनाई गई? | काग़ज़ से; लकड़ी से; पत्तों से

== vigyan7 | विज्ञान की खोज | vasantpur-board | hindi | class7 | science | SC7H
-- पौधों में पोषण
poshan | mp4 | पत्तियाँ भोजन कैसे बनाती हैं | पत्तियाँ सूरज की रोशनी, पानी और हवा से भोजन बनाती हैं। इस काम में हरा रंग उनकी मदद करता है। | पत्तियों को भोजन बनाने के लिए क्या चाहिए? | सूरज की रोशनी; चाँद की रोशनी; अँधेरा
-- ऊष्मा
ushma | quiz | ऊष्मा: अपनी जाँच करें | ऊष्मा गरम वस्तु से ठंडी वस्तु की ओर जाती है। लकड़ी ऊष्मा की कुचालक है। | ऊष्मा किस ओर जाती है? | गरम से ठंडी वस्तु की ओर; ठंडी से गरम वस्तु की ओर; किसी ओर नहीं
+ इनमें से ऊष्मा की कुचालक कौन है? | लकड़ी; लोहा; ताँबा
+ गरम चाय में रखा स्टील का चम्मच कैसा हो जाता है? | गरम; ठंडा; हल्का
-- अम्ल और क्षारक
haldi | pdf | हल्दी से जाँच | हल्दी का घोल साबुन के पानी में लाल हो जाता है, नींबू के रस में पीला ही रहता है। साबुन का पानी क्षारकीय है। | साबुन के पानी में हल्दी का रंग कैसा हो जाता है? | लाल; नीला; हरा

== samaj8 | समाज और हम | vasantpur-board | hindi | class8 | socialscience | SO8H
-- संविधान और हमारे अधिकार
adhikar | play | हमारे अधिकार | क़ानून के सामने सब बराबर हैं। हर बच्चे को शिक्षा का अधिकार है। | हर बच्चे को किसका अधिकार है? | शिक्षा का; देर से सोने का; मेले का
-- हमारे संसाधन

== ganit10 | गणित: कक्षा 10 | vasantpur-board | hindi | class10 | mathematics | MA0H
-- त्रिकोणमिति
unchai | web | पेड़ की ऊँचाई नापना | पेड़ की छाया और अपनी छाया नापो। दोनों की ऊँचाई और छाया का अनुपात बराबर होता है। | 1 मीटर की छड़ी की छाया 2 मीटर है। जिस पेड़ की छाया 10 मीटर है, वह कितना ऊँचा है? | 5 मीटर; 20 मीटर; 8 मीटर
-- सांख्यिकी
madhya | pdf | माध्य निकालना | सब संख्याओं को जोड़ो और योग को उनकी गिनती से भाग दो। 4, 6 और 8 का माध्य 6 है। | 2, 4 और 9 का माध्य क्या है? | 5; 4; 15

== urdu2 | پھولوں کی زبان | vasantpur-board | urdu | class2 | urdu | UR2U
-- حروف سے دوستی
huroof | webm | حروف کا گیت | الف سے انار، ب سے بلّی، پ سے پتنگ۔ آؤ، مل کر گائیں۔ | ”پ“ سے کیا ہے؟ | پتنگ; انار; بلّی
-- ننھی کہانی
titli | epub | تتلی اور پھول | ایک تتلی باغ میں آئی۔ اس نے لال پھول سے دوستی کی۔ دونوں ہر صبح باتیں کرتے تھے۔ | تتلی نے کس سے دوستی کی؟ | لال پھول سے; چڑیا سے; درخت سے

== riyazi4 | ریاضی کی باتیں | vasantpur-board | urdu | class4 | mathematics | MA4U
-- ضرب
zarb | play | بازار میں ضرب | ایک ڈبے میں 6 انڈے ہیں۔ 4 ڈبوں میں 24 انڈے ہوں گے۔ | 4 ڈبوں میں کتنے انڈے ہوں گے؟ | 24; 10; 46
-- شکلیں
shaklen | h5p | شکلیں پہچانیں | مثلث کے تین اضلاع ہوتے ہیں۔ مربع کے چاروں اضلاع برابر ہوتے ہیں۔ | مثلث کے کتنے اضلاع ہوتے ہیں؟ | تین; چار; پانچ

== mahol5 | ہمارا ماحول | vasantpur-board | urdu | class5 | environmentalstudies | EV5U
-- صاف پانی
saf-pani | pdf | پانی صاف کیسے کریں | پانی کو پہلے صاف کپڑے سے چھان لیں۔ پھر اسے ابالیں اور ڈھک کر رکھیں۔ | پانی چھاننے کے بعد کیا کریں؟ | اسے ابالیں; اسے کھلا چھوڑ دیں; اسے پھینک دیں
-- ہوا
hawa | mp4 | ہوا کے کام | ہوا پتنگ کو اڑاتی ہے، کپڑے سکھاتی ہے اور بادلوں کو لاتی ہے۔ | کپڑے کون سکھاتا ہے؟ | ہوا; پتنگ; بارش

== science6u | سائنس کی دنیا | vasantpur-board | urdu | class6 | science | SC6U
-- روشنی اور سایہ
roshni | quiz | روشنی: خود کو جانچیں | روشنی سیدھی لکیر میں چلتی ہے۔ جو چیز روشنی کو روکتی ہے، اس کا سایہ بنتا ہے۔ | روشنی کیسے چلتی ہے؟ | سیدھی لکیر میں; دائرے میں; رک رک کر
+ سایہ کب بنتا ہے؟ | جب کوئی چیز روشنی کو روکے; جب ہوا چلے; جب شور ہو
+ روشنی کس میں سے گزر جاتی ہے؟ | صاف شیشہ; لکڑی; پتھر
-- ہماری غذا

== sg-science6 | Science for Class 6 | suryagarh-board | english | class6 | science | SG6E
-- Food
>> field-to-plate
>> food-groups
-- Magnetism
>> magnets
>> compass

== sg-vigyan8 | विज्ञान: कक्षा 8 | suryagarh-board | hindi | class8 | science | SG8H
-- फ़सल और खेती
fasal | mp4 | बीज से फ़सल तक | किसान पहले खेत जोतता है, फिर बीज बोता है और समय पर पानी देता है। | किसान सबसे पहले क्या करता है? | खेत जोतता है; फ़सल काटता है; बीज बेचता है
-- बल और दाब
dab | play | दाब क्या है? | दाब बल और क्षेत्रफल पर निर्भर करता है। चौड़ी पट्टी वाला बस्ता कंधे पर कम दाब डालता है। | कौन-सा बस्ता कम दाब डालता है? | चौड़ी पट्टी वाला; पतली पट्टी वाला; भारी बस्ता
>> ushma
-- ध्वनि

== sg-ganit8 | गणित: कक्षा 8 | suryagarh-board | hindi | class8 | mathematics | SG8M
-- परिमेय संख्याएँ
parimey | quiz | परिमेय संख्याएँ: अभ्यास | दो पूर्णांकों के अनुपात को परिमेय संख्या कहते हैं। भिन्न का हर शून्य नहीं हो सकता। | भिन्न का हर क्या नहीं हो सकता? | 0; 1; 7
+ इनमें से परिमेय संख्या कौन-सी है? | 3/4; 5/0; √2
+ 1/2 के बराबर कौन-सी संख्या है? | 2/4; 2/1; 1/4
-- आँकड़ों का प्रबंधन
>> madhya

== nk-mahol5 | ماحولیات: جماعت 5 | neelkot-board | urdu | class5 | environmentalstudies | NK5U
-- پانی اور ہوا
>> saf-pani
>> hawa

== os-maths5 | Everyday Maths, Level 5 | open-school | english | class5 | mathematics | OS5E
-- Money and Measures
>> market-sums
>> measuring

== rhymes | Rhymes and Stories | early-years | english | upperkg | english | EY0E
-- Sing Along
>> good-morning
>> counting
-- Look and Listen
>> colours
`;
