/*
 * Builds the frameworks, the trees of categories and terms by which textbooks and courses are
 * sorted. Text tables become terms, school() arranges them into the four categories of a school
 * board, and the course framework is written out by hand with topic and purpose in front. At the
 * end each framework is turned into the record that the platform answers, where every term of a
 * category is linked to the matching terms of the category after it. Everything is computed once,
 * while the module loads, so a wrong code shows up at start.
 */
import type { Json } from '../http';
import { nameOf, rows, translations, type Name } from './names';

interface Term {
  code: string;
  name: Name;
}

/** The code of a term is its English name, as a search writes it. */
export const codeOf = (name: string): string => name.toLowerCase().replace(/[^a-z0-9]/g, '');
/**
 * The code comes from the English cell: 'Social Science' gives 'socialscience' and 'Class 1' gives
 * 'class1'. Renaming a term in English therefore changes its code, and each place that writes the
 * code as text must follow.
 */
const term = (name: string[]): Term => ({ code: codeOf(name[0]), name: nameOf(name) });
const table = (text: string): Term[] => rows(text).map(term);

export const MEDIUMS = table(`
  English | अंग्रेज़ी | انگریزی
  Hindi   | हिन्दी    | ہندی
  Urdu    | उर्दू     | اردو
`);

/**
 * The index starts at 0 and the names at 1, so class n stands at position n - 1 and slice(0, 8)
 * means classes 1 to 8.
 */
const CLASSES = Array.from({ length: 10 }, (_, i) =>
  term([`Class ${i + 1}`, `कक्षा ${i + 1}`, `جماعت ${i + 1}`]),
);

export const SUBJECTS = table(`
  English                       | अंग्रेज़ी                     | انگریزی
  Hindi                         | हिन्दी                       | ہندی
  Urdu                          | उर्दू                        | اردو
  Mathematics                   | गणित                         | ریاضی
  Environmental Studies         | पर्यावरण अध्ययन              | ماحولیاتی مطالعہ
  Science                       | विज्ञान                      | سائنس
  Social Science                | सामाजिक विज्ञान              | سماجی علوم
  Sanskrit                      | संस्कृत                      | سنسکرت
  Art and Craft                 | कला और शिल्प                 | فن اور دستکاری
  Health and Physical Education | स्वास्थ्य और शारीरिक शिक्षा  | صحت اور جسمانی تعلیم
`);

/** What is taught in a class: the younger ones learn about their surroundings, the older ones science. */
function subjectsOf(schoolClass: string): string[] {
  // 'class6' gives 6 and counts as older, 'class5' doesn't. A code such as 'nursery' gives NaN,
  // and NaN > 5 is false, so the early classes are treated as younger ones.
  const isOlder = Number(schoolClass.replace('class', '')) > 5;
  // These must be codes of SUBJECTS, because pick() looks them up there.
  const others = isOlder ? ['science', 'socialscience', 'sanskrit', 'healthandphysicaleducation'] : ['environmentalstudies', 'artandcraft'];
  return ['english', 'hindi', 'urdu', 'mathematics', ...others];
}

/** A category of a framework: its terms, and for each of them the terms of the next category that go with it. */
interface Category {
  code: string;
  name: Name;
  terms: Term[];
  /**
   * Takes the code of a term and returns codes of the following category. Only the last category
   * may go without it.
   */
  next?: (code: string) => string[];
  /**
   * Rows of narrower terms: the code of the parent, then the names.
   */
  children?: string[][];
}

interface Framework {
  id: string;
  name: Name;
  description: string;
  /**
   * The order counts: each category is linked to the one right after it.
   */
  categories: Category[];
}

const BOARD = nameOf(['Board', 'बोर्ड', 'بورڈ']);
const MEDIUM = nameOf(['Medium', 'माध्यम', 'میڈیم']);
const CLASS = nameOf(['Class', 'कक्षा', 'جماعت']);
const SUBJECT = nameOf(['Subject', 'विषय', 'مضمون']);

const codes = (terms: Term[]) => terms.map((each) => each.code);
/**
 * The result follows the order of the wanted codes, not that of the terms. Every wanted code must
 * exist: an unknown one gives undefined, which fails as soon as its code is read.
 */
const pick = (terms: Term[], wanted: string[]) => wanted.map((code) => terms.find((each) => each.code === code)!);

/** Board, medium, class and subject of a school board. */
function school(id: string, name: Name, description: string, mediums: string[], classes: Term[], board = name): Framework {
  // The subjects of each class, used below to keep only those taught in at least one of them.
  // Classes 1 to 10 need all ten subjects; the early classes need six, without science, social
  // science, Sanskrit and physical education.
  const taught = classes.map((each) => subjectsOf(each.code));
  // The board category has a single term, so its next ignores the code and returns all mediums.
  // The cut for Urdu shortens a list of ten classes to eight and leaves shorter lists as they are.
  return {
    id,
    name,
    description,
    categories: [
      { code: 'board', name: BOARD, terms: [{ code: codeOf(board.en), name: board }], next: () => mediums },
      // Schools that teach in Urdu end with class 8 in these states.
      { code: 'medium', name: MEDIUM, terms: pick(MEDIUMS, mediums), next: (medium) => codes(medium === 'urdu' ? classes.slice(0, 8) : classes) },
      { code: 'gradeLevel', name: CLASS, terms: classes, next: subjectsOf },
      { code: 'subject', name: SUBJECT, terms: SUBJECTS.filter((each) => taught.some((list) => list.includes(each.code))) },
    ],
  };
}

const EARLY_CLASSES = table(`
  Nursery  | नर्सरी  | نرسری
  Lower KG | एल.के.जी. | ایل کے جی
  Upper KG | यू.के.जी. | یو کے جی
`);

/**
 * The first cells of SUBTOPICS repeat the codes of these topics, so a new English name here needs
 * the same change there, or the topic loses its children.
 */
const TOPICS = table(`
  Classroom Practice    | कक्षा शिक्षण          | تدریسی عمل
  Assessment            | मूल्यांकन              | جائزہ
  Inclusive Education   | समावेशी शिक्षा         | شمولیتی تعلیم
  Digital Skills        | डिजिटल कौशल           | ڈیجیٹل مہارتیں
`);

const PURPOSES = table(`
  Teacher Training    | शिक्षक प्रशिक्षण | اساتذہ کی تربیت
  School Leadership   | विद्यालय नेतृत्व  | اسکول کی قیادت
`);

/** The code of a topic | one of its narrower topics */
const SUBTOPICS = rows(`
  classroompractice  | Storytelling                | कहानी सुनाना            | کہانی سنانا
  classroompractice  | Group Work                  | समूह में काम            | گروپ میں کام
  classroompractice  | Learning by Doing           | करके सीखना             | کر کے سیکھنا
  assessment         | Question Papers             | प्रश्न-पत्र               | سوالیہ پرچے
  assessment         | Observation                 | अवलोकन                | مشاہدہ
  inclusiveeducation | Children with Special Needs | विशेष आवश्यकता वाले बच्चे | خصوصی ضروریات والے بچے
  inclusiveeducation | Many Languages in One Class | एक कक्षा में कई भाषाएँ    | ایک جماعت میں کئی زبانیں
  digitalskills      | Smartphone Basics           | स्मार्टफ़ोन की बुनियादी बातें | اسمارٹ فون کی بنیادی باتیں
  digitalskills      | Making Short Videos         | छोटे वीडियो बनाना        | مختصر ویڈیو بنانا
`);

/**
 * The tables in courses.ts write this id as plain text, so the two have to change together.
 */
export const COURSE_FRAMEWORK = 'teacher-training';
export const STATE_FRAMEWORK = 'vasantpur-board';

const FRAMEWORKS: Framework[] = [
  school(
    STATE_FRAMEWORK,
    nameOf(['Vasantpur State Board', 'वसंतपुर राज्य बोर्ड', 'وسنت پور ریاستی بورڈ']),
    'Textbooks of the state schools of Vasantpur, classes 1 to 10.',
    ['english', 'hindi', 'urdu'],
    CLASSES,
  ),
  school(
    'suryagarh-board',
    nameOf(['Suryagarh State Board', 'सूर्यगढ़ राज्य बोर्ड', 'سوریہ گڑھ ریاستی بورڈ']),
    'Textbooks of the state schools of Suryagarh, classes 1 to 10.',
    ['english', 'hindi'],
    CLASSES,
  ),
  school(
    'neelkot-board',
    nameOf(['Neelkot State Board', 'नीलकोट राज्य बोर्ड', 'نیل کوٹ ریاستی بورڈ']),
    'Textbooks of the state schools of Neelkot, classes 1 to 8.',
    ['hindi', 'urdu'],
    CLASSES.slice(0, 8),
  ),
  school(
    'open-school',
    nameOf(['Open School', 'मुक्त विद्यालय', 'اوپن اسکول']),
    'Second-chance schooling at the levels of classes 3, 5, 8 and 10.',
    ['english', 'hindi', 'urdu'],
    pick(CLASSES, ['class3', 'class5', 'class8', 'class10']),
  ),
  // Its board is the council that runs the programme, so no board has the framework's own name.
  school(
    'early-years',
    nameOf(['Early Years Programme', 'प्रारंभिक बाल्यावस्था कार्यक्रम', 'ابتدائی بچپن پروگرام']),
    'Play and stories before class 1.',
    ['english', 'hindi', 'urdu'],
    EARLY_CLASSES,
    nameOf(['Council for Pre-primary Education', 'पूर्व-प्राथमिक शिक्षा परिषद', 'کونسل برائے قبل از ابتدائی تعلیم']),
  ),
  {
    id: COURSE_FRAMEWORK,
    name: nameOf(['Teacher Training', 'शिक्षक प्रशिक्षण', 'اساتذہ کی تربیت']),
    description: 'Courses for teachers, by topic and purpose.',
    categories: [
      {
        code: 'topic',
        name: nameOf(['Topic', 'विषय-वस्तु', 'موضوع']),
        terms: TOPICS,
        // Each topic goes with every purpose, each purpose with every medium and each medium with
        // every class. In this framework only the subjects depend on the chosen term.
        next: () => codes(PURPOSES),
        children: SUBTOPICS,
      },
      { code: 'purpose', name: nameOf(['Purpose', 'उद्देश्य', 'مقصد']), terms: PURPOSES, next: () => codes(MEDIUMS) },
      { code: 'medium', name: MEDIUM, terms: MEDIUMS, next: () => codes(CLASSES) },
      { code: 'gradeLevel', name: CLASS, terms: CLASSES, next: subjectsOf },
      { code: 'subject', name: SUBJECT, terms: SUBJECTS },
    ],
  },
];

/** The frameworks as the platform answers them. */
export const frameworks: Json[] = FRAMEWORKS.map((framework) => ({
  identifier: framework.id,
  code: framework.id,
  name: framework.name.en,
  translations: translations(framework.name),
  description: framework.description,
  type: 'K-12',
  objectType: 'Framework',
  status: 'Live',
  categories: framework.categories.map((category, i) => categoryRecord(framework.id, category, i + 1, framework.categories[i + 1])),
}));

/**
 * Writes one category with its terms, counted from 1. For the medium 'urdu' of the Vasantpur
 * board, next returns class1 to class8, and these become its associations as records of
 * gradeLevel. The last category has no associations, and only a category with a table of children
 * gets that field. As a function declaration it is hoisted, so frameworks can call it above while
 * the module loads; a const arrow function would fail there.
 */
function categoryRecord(framework: string, category: Category, index: number, next?: Category): Json {
  // The identifier is in lower case, 'vasantpur-board_gradelevel', while the code keeps its
  // capital: gradeLevel.
  return {
    identifier: `${framework}_${category.code.toLowerCase()}`,
    code: category.code,
    name: category.name.en,
    translations: translations(category.name),
    index,
    status: 'Live',
    terms: category.terms.map((each, i) => ({
      ...termRecord(framework, category, each),
      index: i + 1,
      ...(category.children && { children: childRecords(each.code, category.children) }),
      ...(next && { associations: pick(next.terms, category.next!(each.code)).map((one) => termRecord(framework, next, one)) }),
    })),
  };
}

/**
 * Numbers are given after filtering, so they start at 1 for each parent: Storytelling becomes
 * 'classroompractice1' and Group Work 'classroompractice2'. Changing the order of the rows changes
 * these codes. A parent without rows gets an empty list.
 */
function childRecords(code: string, table: string[][]): Json[] {
  return table
    .filter(([parent]) => parent === code)
    .map(([, ...name], i) => ({ code: `${code}${i + 1}`, name: name[0], translations: translations(nameOf(name)), index: i + 1 }));
}

/**
 * Used both for a category's own terms and for associations, so a term has the same identifier in
 * both places, such as 'vasantpur-board_gradelevel_class6'. It adds no associations itself, which
 * keeps the links one level deep.
 */
function termRecord(framework: string, category: Category, { code, name }: Term): Json {
  return {
    identifier: `${framework}_${category.code.toLowerCase()}_${code}`,
    code,
    name: name.en,
    translations: translations(name),
    category: category.code,
    status: 'Live',
  };
}
