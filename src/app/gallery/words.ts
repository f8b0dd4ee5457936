/** The texts and the picture that fill the gallery's components. */
export interface Words {
  book: string;
  subject: string;
  grade: string;
  medium: string;
  organisation: string;
  course: string;
  unit: string;
  lesson: string;
  person: string;
  question: string;
  answer: string;
  picture: string;
}

const picture = 'assets/imgs/ic_launcher.png';

/**
 * The check by satisfies demands every field of Words in each language, yet keeps the keys, from
 * which Language and LANGUAGES are derived. A further language needs only an entry here. Urdu also
 * brings a script that runs from right to left.
 */
const BELIEVABLE = {
  en: {
    book: 'The World Around Us',
    subject: 'Science',
    grade: 'Class 7',
    medium: 'English',
    organisation: 'Vasantpur School Board',
    course: 'Teaching fractions with things from the kitchen',
    unit: 'Water through the year',
    lesson: 'Where does rain come from?',
    person: 'Meera',
    question: 'Can I learn without a connection?',
    answer: 'Yes. Download a textbook once, and it opens anywhere.',
    picture,
  },
  hi: {
    book: 'हमारे आसपास की दुनिया',
    subject: 'विज्ञान',
    grade: 'कक्षा 7',
    medium: 'हिन्दी',
    organisation: 'वसंतपुर विद्यालय बोर्ड',
    course: 'रसोई की चीज़ों से भिन्न सिखाना',
    unit: 'साल भर पानी',
    lesson: 'बारिश कहाँ से आती है?',
    person: 'मीरा',
    question: 'क्या मैं इंटरनेट के बिना पढ़ सकती हूँ?',
    answer: 'हाँ। किताब एक बार डाउनलोड करें, फिर वह कहीं भी खुलेगी।',
    picture,
  },
  ur: {
    book: 'ہمارے آس پاس کی دنیا',
    subject: 'سائنس',
    grade: 'جماعت 7',
    medium: 'اردو',
    organisation: 'وسنت پور اسکول بورڈ',
    course: 'باورچی خانے کی چیزوں سے کسر سکھانا',
    unit: 'سال بھر پانی',
    lesson: 'بارش کہاں سے آتی ہے؟',
    person: 'میرا',
    question: 'کیا میں انٹرنیٹ کے بغیر پڑھ سکتی ہوں؟',
    answer: 'جی ہاں۔ کتاب ایک بار ڈاؤن لوڈ کریں، پھر وہ کہیں بھی کھلے گی۔',
    picture,
  },
} satisfies Record<string, Words>;

export type Language = keyof typeof BELIEVABLE;
export const LANGUAGES = Object.keys(BELIEVABLE) as Language[];

export const MOODS = ['believable', 'long', 'missing', 'hostile'] as const;
export type Mood = (typeof MOODS)[number];

/**
 * Shows whether a component takes words for markup: an alert would tell. The escape after it
 * reverses the direction of what follows, and sixty letters without a space leave no ordinary
 * place to break the line.
 */
const HOSTILE = `<img src=x onerror="alert(1)"><script>alert(2)</script>\u202e${'W'.repeat(60)}`;
/** A strip that is a hundred times as wide as it is high. */
const WIDE_PICTURE = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="40"><rect width="4000" height="40" fill="tan"/></svg>`;

export function wordsOf(language: Language, mood: Mood): Words {
  const words = BELIEVABLE[language];
  // Changes every text of the language. The picture comes last because its path has gone through
  // the change like the texts and must be replaced.
  const each = (change: (text: string) => string, picture: string) => ({
    ...words,
    ...Object.fromEntries(Object.entries(words).map(([name, text]) => [name, change(text)])),
    picture,
  });
  // Eight times with a space after each: 'Class 7' grows to 64 characters, which can still be
  // wrapped between words.
  if (mood === 'long') return each((text) => `${text} `.repeat(8), WIDE_PICTURE);
  if (mood === 'missing') return each(() => '', '');
  if (mood === 'hostile') return each(() => HOSTILE, 'data:image/png,broken');
  // The shared object itself, not a copy: whoever changed it would change the texts of this
  // language for good.
  return words;
}
