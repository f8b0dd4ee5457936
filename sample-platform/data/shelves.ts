/**
 * More books and courses, made of lessons that stand in others (see books.ts), so that lists are as long as real ones:
 * class 6 in English has six subjects, and there are 26 courses. A "+" joins two subjects.
 */
export const MORE_BOOKS = `
== activities6 | Science with Your Hands | vasantpur-board | english | class6 | science | AC6E
-- Things to Make
>> compass
>> shadows
? paper-boat | web | Fold a Paper Boat | Fold the sheet in half, turn the corners to the middle and pull the sides apart. The boat floats because it pushes water away. | Why does the boat float? | It pushes water away; Paper is warm; It has no sail
? night-sky | h5p | The Sky at Night | Seven bright stars form a ladle. Two of them point to the pole star, which always stands in the north. | Where does the pole star stand? | In the north; In the south; Overhead
== nature6 | Nature Walks | vasantpur-board | english | class6 | science | NA6E
-- Leaves and Birds
>> leaves
>> birds
== questions6 | Science Questions and Answers | vasantpur-board | english | class6 | science | QU6E
-- Light
>> light-check
== food6 | Food and Health | vasantpur-board | english | class6 | science+healthandphysicaleducation | FO6E
-- What We Eat
>> food-groups
>> field-to-plate
== maths6 | Numbers and Shapes | vasantpur-board | english | class6 | mathematics | MA6E
-- Parts of a Whole
>> fractions
== sums6 | Sums from the Market | vasantpur-board | english | class6 | mathematics | SU6E
-- Buying and Weighing
>> market-sums
>> measuring
== patterns6 | Patterns and Puzzles | vasantpur-board | english | class6 | mathematics | PA6E
-- Squares
>> rangoli
== english6 | Under the Neem Tree | vasantpur-board | english | class6 | english | EN6E
-- Stories of Home
>> grandmother
== social6 | Land and People | vasantpur-board | english | class6 | socialscience | SO6E
-- Rivers and Villages
>> river
>> panchayat
== hindi6e | Hindi as a Second Language | vasantpur-board | english | class6 | hindi | HI6E
-- Counting in Hindi
>> jod
`;

/** id | title | class | subject | topic | its lessons */
const SHORT_COURSES = `
first-week | The First Week of School | class1 | english | Classroom Practice | good-morning
reading-aloud | Reading Aloud Every Day | class2 | english | Classroom Practice | grandmother
number-sense | Number Sense with Marbles | class2 | mathematics | Classroom Practice | counting
fraction-talk | Talking about Fractions | class5 | mathematics | Classroom Practice | fractions
market-maths | Mathematics from the Market | class5 | mathematics | Classroom Practice | market-sums
outdoor-class | A Class under the Trees | class3 | environmentalstudies | Classroom Practice | plant-gifts
bird-watch | Watching Birds with Children | class3 | environmentalstudies | Classroom Practice | birds
low-cost-lab | A Laboratory for Ten Rupees | class6 | science | Classroom Practice | compass every-drop
maps-and-routes | Teaching with Maps | class7 | socialscience | Classroom Practice | trade-routes
class-council | A Council for Your Class | class7 | socialscience | Inclusive Education | panchayat
many-languages | Many Languages in One Room | class1 | english | Inclusive Education | colours
slow-and-quick | Quick and Slow Learners Together | class2 | mathematics | Inclusive Education | number-line
midday-meal | The Midday Meal as a Lesson | class6 | science | Inclusive Education | food-groups
quick-checks | Five-Minute Checks | class6 | science | Assessment | water-exam
good-mistakes | Learning from Mistakes | class5 | mathematics | Assessment | measuring
portfolios | Folders instead of Marks | class3 | environmentalstudies | Assessment | observation
short-films | Choosing a Film for Your Lesson | class6 | science | Digital Skills | shadows
shared-phone | One Phone for Forty Children | class6 | science | Digital Skills | magnets
`;

/**
 * Writes each short line out as a full outline with one unit. The line of `low-cost-lab` becomes
 * `== low-cost-lab | A Laboratory for Ten Rupees | teacher-training | english | class6 | science |
 * Classroom Practice | Teacher Training`, then the unit heading, then `>> compass` and `>>
 * every-drop`. The flag `m` makes `^` and `$` match at every line and `g` covers them all. A line
 * that doesn't fit the pattern, for instance one without `class` and a number in its third column,
 * stays in the text unchanged and raises no error. Lessons must be parted by exactly one space, as
 * a second one would produce a `>>` without an identifier.
 */
export const MORE_COURSES = SHORT_COURSES.replace(
  /^(.+) \| (class\d+ \| .+) \| (.+)$/gm,
  (_, course, topic, lessons: string) =>
    `== ${course} | teacher-training | english | ${topic} | Teacher Training
-- Try It in Your Class
>> ${lessons.replaceAll(' ', '\n>> ')}`,
);
