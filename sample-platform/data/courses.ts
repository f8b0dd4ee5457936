import type { Json } from '../http';

/**
 * The courses, written like the textbooks (see books.ts), with a topic and a purpose instead of the code.
 * A batch runs from day to day, counted from today.
 */
export const COURSES = `
== storytelling | Teaching with Stories | teacher-training | english | class1 | english | Classroom Practice | Teacher Training
-- Why Stories Work
why-stories | mp4 | Why Children Remember Stories | A story joins facts to feelings. Children remember both for a long time. | What does a story join facts to? | Feelings; Marks; Rules
-- Telling a Story Well
story-voice | pdf | Your Voice and Your Hands | Speak slowly. Change your voice for each person of the story. Stop before the most exciting moment. | When is a good moment to stop? | Before the most exciting moment; In the middle of a word; Never
>> grandmother
-- Check Yourself
story-check | quiz | What Have You Learned? | A good story has a beginning, a problem and an end. | What stands between the beginning and the end? | A problem; A list; A test
+ What keeps children listening? | Wanting to know how the problem ends; A long list of names; A loud voice
+ What does the end of a story do? | It settles the problem; It names the author; It sets homework

== assessment | Assessment without Fear | teacher-training | english | class6 | mathematics | Assessment | Teacher Training
-- Watching Children Learn
observation | web | Ten Minutes of Watching | Choose two children a day. Write down what they do, not what you think of them. | What should you write down? | What the children do; What you think of them; Their marks
-- Fair Questions
fair-questions | pdf | Writing a Fair Question | Ask one thing at a time. Use words that the children know. | How many things should one question ask? | One; Two; As many as possible

== ganit-khel | खेल-खेल में गणित | teacher-training | hindi | class3 | mathematics | Classroom Practice | Teacher Training
-- कक्षा में खेल
khel | mp4 | कंकड़ों से गिनती | बच्चे कंकड़ों को दस-दस के ढेर में रखते हैं। इससे वे दहाई और इकाई समझते हैं। | एक ढेर में कितने कंकड़ होते हैं? | दस; पाँच; सौ
>> jod

== inclusive | Every Child Can Learn: Inclusive Classrooms | teacher-training | english | class5 | environmentalstudies | Inclusive Education | Teacher Training
-- Seeing Every Child
inclusion | epub | Asha's First Day | Asha hears little. Her teacher faces her when she speaks and writes the main words on the board. | What does the teacher write on the board? | The main words; Asha's name; The marks

== phone-classroom | A Phone in the Classroom | teacher-training | english | class8 | science | Digital Skills | School Leadership
-- First Steps
phone-video | play | Show a Video without a Network | Download the video at home. Try it once before the lesson. Hold the phone where all can see it. | When should you download the video? | Before the lesson; During the lesson; After the lesson
`;

/** Courses of lessons that stand in books. The second has every odd part that an outline can have. */
export const LONGER_COURSES = `
== water-lessons | Teaching about Water | teacher-training | english | class7 | science | Classroom Practice | Teacher Training
-- Read
>> well-depth
-- Watch
>> water-cycle
-- Check Yourself
>> water-exam

== field-trip | A Trip to the Village Well | teacher-training | english | class7 | science | Classroom Practice | Teacher Training
>> measuring
-- Before You Go
>> well-depth
--- What to Carry
>> why-stories
-- At the Well
>> drop-story
>> water-exam
-- Back in Class

== kitchen | Science in the Kitchen | teacher-training | english | class6 | science | Classroom Practice | Teacher Training
-- What We Cook
>> field-to-plate
>> food-groups
-- What We Find There
>> rust
>> leaves
>> measuring

== old-syllabus | The Old Syllabus | teacher-training | english | class5 | mathematics | Assessment | Teacher Training
-- What Has Changed
>> fair-questions
`;

/** From version 2 on: a lesson is gone, two have changed places, one is new, and a unit has another name. */
export const LATER_EDITIONS = `
== kitchen | Science in the Kitchen | teacher-training | english | class6 | science | Classroom Practice | Teacher Training
-- At the Stove
>> food-groups
>> measuring
-- What We Find There
>> leaves
>> rust
>> magnets
`;

/** What the records of some courses hold besides the usual. */
export const COURSE_DETAILS: Record<string, Json> = {
  'field-trip': {
    organisation: ['Teachers’ Resource Centre', 'Department of Education, Vasantpur'],
    creators: 'Anita Rao, Suresh Pillai',
    contributors: 'Science Teachers of Amrapur',
    attributions: ['Open Pictures Project', 'Village Council of Amrapur'],
    contentCredits: [{ id: 'amrapur-school', name: 'Government Middle School, Amrapur', type: 'user' }],
    origin: 'field-trip-original',
    originData: { name: 'Learning Outdoors', author: 'Harpreet Gill', license: 'CC BY 4.0', organisation: ['Teachers’ Resource Centre'] },
    contentTypesCount: JSON.stringify({ CourseUnit: 4, Resource: 4, SelfAssess: 1 }),
  },
  'old-syllabus': { status: 'Retired' },
};

/** The narrower topics, which the filter offers: topic | its courses */
export const SUBTOPICS = `
  Storytelling                | storytelling reading-aloud
  Group Work                  | ganit-khel fraction-talk first-week
  Learning by Doing           | water-lessons field-trip kitchen outdoor-class bird-watch low-cost-lab number-sense
  Question Papers             | assessment quick-checks
  Observation                 | assessment portfolios good-mistakes
  Children with Special Needs | inclusive slow-and-quick
  Many Languages in One Class | many-languages
  Smartphone Basics           | phone-classroom shared-phone
  Making Short Videos         | short-films
`;

/** id | course | name | first day | last day | last day to join | enrolment | certificate | its creator is unknown */
export const BATCHES = `
  storytelling-now   | storytelling    | Monsoon batch      | -30  | 60  | 30  | open        | yes
  storytelling-next  | storytelling    | Winter batch       | 20   | 110 | 40  | open        | yes
  storytelling-past  | storytelling    | Summer batch       | -180 | -60 | -120 | open       | yes
  first-week-past    | first-week      | June batch         | -180 | -60 | -120 | open       |
  first-week-now     | first-week      | December batch     | -20  | 40  | 10  | open        |
  assessment-now     | assessment      | Mathematics circle | -10  | 80  | 20  | open        |
  assessment-invited | assessment      | Head teachers      | -10  | 80  | 20  | invite-only |
  ganit-khel-now     | ganit-khel      | पहला समूह          | -5   | 55  | 25  | open        |
  outdoor-class-now  | outdoor-class   | Garden group       | -5   | 55  | 25  | open        |
  quick-checks-now   | quick-checks    | Science circle     | -5   | 55  | 25  | open        |
  low-cost-lab-now   | low-cost-lab    | Workbench          | -5   | 55  | 25  | open        |
  inclusive-next     | inclusive       | First batch        | 15   | 75  | 30  | open        |
  phone-past         | phone-classroom | Spring batch       | -200 | -90 | -150 | open       | yes
  water-lessons-now  | water-lessons   | River batch        | -5   | 55  | 25  | open        | yes
  field-trip-now     | field-trip      | Morning batch      | -15  | 45  | 15  | open        | yes
  field-trip-endless | field-trip      | Evening batch      | -25  |     |     | open        |
  field-trip-next    | field-trip      | Holiday batch      | 20   | 80  | 30  | open        |     | yes
  kitchen-past       | kitchen         | Harvest batch      | -120 | -30 | -90 | open        |
  kitchen-now        | kitchen         | New Year batch     | -5   | 55  | 25  | open        |
  bird-watch-closed  | bird-watch      | Early birds        | -20  | 40  | -1  | open        |
  old-syllabus-now   | old-syllabus    | Last batch         | -40  | 20  | -10 | open        |
`;

/** Who takes part already: user | batch | how many lessons are done */
export const ENROLMENTS = `
  anita.rao   | storytelling-past | 4
  anita.rao   | assessment-now    | 2
  anita.rao   | phone-past        | 1
  meera.joshi | storytelling-now | 2
  meera.joshi | phone-past       | 1
  kavita.rao  | assessment-now    | 1
  kavita.rao  | storytelling-past | 2
  kavita.rao  | phone-past        | 0
  kavita.rao  | first-week-past   | 1
  deepa.menon | field-trip-now     | 2
  deepa.menon | kitchen-past       | 2
  deepa.menon | water-lessons-now  | 3
  deepa.menon | ganit-khel-now     | 0
  deepa.menon | inclusive-next     | 0
  deepa.menon | assessment-invited | 1
  deepa.menon | old-syllabus-now   | 0
  deepa.menon | storytelling-now   | 1
  deepa.menon | first-week-now     | 1
  deepa.menon | phone-past         | 0
  deepa.menon | outdoor-class-now  | 0
`;
