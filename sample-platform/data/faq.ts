/**
 * Holds the texts of the help page in English, Hindi and Urdu and joins them into one record by
 * language. Each language has a table of labels and a list of question and answer pairs, and
 * document() combines the two into the object that faq offers under en, hi or ur. The English
 * label table also serves as the type of the two translations. All of it is built once, when the
 * module loads. The placeholder {{APP_NAME}} passes through as plain text, so whoever shows a text
 * has to fill it in.
 */
const CONSTANTS = {
  help: 'Help',
  faqMsg: 'Find answers to questions that are often asked about {{APP_NAME}}.',
  resolveMsg: 'Tap a question to read its answer.',
  helpMsg: 'Did this help you?',
  noMsg: 'No',
  yesMsg: 'Yes',
  thanksMsg: 'Thank you for telling us.',
  sorryMsg: 'We are sorry',
  knowMoreMsg: 'What did you want to know?',
  typeHere: 'Type here …',
  submitButton: 'Submit',
  reportIssueMsg: 'Report another problem',
  reportIssue: 'Report a problem',
  explainMsg: 'Tell us what went wrong. Your message opens as an e-mail that you can read before you send it.',
  tellMoreMsg: 'The more you tell us, the better we can help.',
  charactersLeft: 'characters left',
  triggerEmailMsg: 'The next step opens your e-mail app.',
  initiateEmailButton: 'Write the e-mail',
};

/**
 * Each entry is a pair, question first and answer second, and document() reads the two by
 * position. The inferred type is only string[][], so the compiler doesn't notice a forgotten
 * answer: its description would be undefined. Answers carry HTML bold tags around the names of
 * screens and buttons, while the questions are plain text.
 */
const FAQS = [
  ['How do I find the textbook of my class?', 'Choose your board, medium and class in your profile. The <b>Library</b> then shows their textbooks first.'],
  ['What is the square code in my textbook?', 'Scan it with {{APP_NAME}}: it opens the lessons that belong to the chapter. You can also type the six signs below it.'],
  ['Can I learn without a connection?', 'Yes. Open a textbook or a lesson and tap <b>Download</b> once. From then on it opens without a connection.'],
  ['How do I free space on my phone?', 'Open <b>Downloads</b>, choose what you no longer need and tap <b>Delete</b>. You can download it again at any time.'],
  ['Can my brother and I use the same phone?', 'Yes. Add a user for each of you under <b>Users and groups</b>. Each of you keeps your own progress.'],
  ['Do I need an account?', 'Not for textbooks and lessons. Sign in to join a course and to keep your progress when you change your phone.'],
  ['Does {{APP_NAME}} cost anything?', 'No. {{APP_NAME}} is free, and so is everything in it. {{APP_NAME}} only uses data when you download or watch something online.'],
  ['How do I change the language?', 'Open the menu and tap <b>Language</b>. The language of your textbooks is the medium in your profile.'],
  ['Where is my certificate?', 'Finish all lessons of a course while its batch runs. The certificate then shows in your <b>Profile</b>.'],
  ['Can I give {{APP_NAME}} to a friend who has no {{APP_NAME}} yet?', 'Yes. Open <b>Settings</b> in the menu and share the app, as a link or as a file.'],
];
/**
 * The type is taken from the English table, so a key that is absent or misspelt here stops
 * compilation. A new label therefore has to be added to the English, Hindi and Urdu tables
 * together. The values are typed as plain strings, so a label left in English by mistake would
 * still compile.
 */
const CONSTANTS_HINDI: typeof CONSTANTS = {
  help: 'सहायता',
  faqMsg: '{{APP_NAME}} के बारे में अक्सर पूछे जाने वाले सवालों के जवाब यहाँ पढ़ें।',
  resolveMsg: 'जवाब पढ़ने के लिए सवाल पर टैप करें।',
  helpMsg: 'क्या इससे मदद मिली?',
  noMsg: 'नहीं',
  yesMsg: 'हाँ',
  thanksMsg: 'बताने के लिए धन्यवाद।',
  sorryMsg: 'हमें खेद है',
  knowMoreMsg: 'आप क्या जानना चाहते थे?',
  typeHere: 'यहाँ लिखें …',
  submitButton: 'भेजें',
  reportIssueMsg: 'कोई और समस्या बताएँ',
  reportIssue: 'समस्या बताएँ',
  explainMsg: 'बताइए कि क्या ठीक नहीं हुआ। आपका संदेश ई-मेल में खुलेगा, जिसे आप भेजने से पहले पढ़ सकते हैं।',
  tellMoreMsg: 'आप जितना अधिक बताएँगे, हम उतनी अच्छी मदद कर पाएँगे।',
  charactersLeft: 'अक्षर बाक़ी',
  triggerEmailMsg: 'अगले चरण में आपका ई-मेल ऐप खुलेगा।',
  initiateEmailButton: 'ई-मेल लिखें',
};

/**
 * These are the ten questions of FAQS in the same order. Unlike the labels, nothing ties the lists
 * together: a question added only to the English list compiles and is simply absent for readers of
 * Hindi. Names of screens inside the bold tags are translated too, for example Downloads as
 * डाउनलोड.
 */
const FAQS_HINDI = [
  ['अपनी कक्षा की पाठ्यपुस्तक कैसे ढूँढूँ?', 'अपनी प्रोफ़ाइल में बोर्ड, माध्यम और कक्षा चुनें। फिर <b>लाइब्रेरी</b> में उनकी पाठ्यपुस्तकें सबसे पहले दिखेंगी।'],
  ['मेरी पाठ्यपुस्तक में चौकोर कोड क्या है?', 'उसे {{APP_NAME}} से स्कैन करें: उस अध्याय के पाठ खुल जाएँगे। आप कोड के नीचे लिखे छह अक्षर भी टाइप कर सकते हैं।'],
  ['क्या मैं बिना इंटरनेट के पढ़ सकता हूँ?', 'हाँ। पाठ्यपुस्तक या पाठ खोलें और एक बार <b>डाउनलोड</b> करें। उसके बाद वह बिना इंटरनेट के भी खुलेगा।'],
  ['फ़ोन में जगह कैसे ख़ाली करूँ?', '<b>डाउनलोड</b> खोलें, जिसकी ज़रूरत नहीं उसे चुनें और <b>हटाएँ</b> पर टैप करें। उसे कभी भी फिर डाउनलोड कर सकते हैं।'],
  ['क्या मैं और मेरा भाई एक ही फ़ोन इस्तेमाल कर सकते हैं?', 'हाँ। <b>उपयोगकर्ता और समूह</b> में दोनों को जोड़ें। हर एक की प्रगति अलग रहती है।'],
  ['क्या मुझे खाता चाहिए?', 'पाठ्यपुस्तकों और पाठों के लिए नहीं। कोर्स से जुड़ने और फ़ोन बदलने पर प्रगति बचाए रखने के लिए साइन इन करें।'],
  ['क्या {{APP_NAME}} के पैसे लगते हैं?', 'नहीं। {{APP_NAME}} और उसकी सारी सामग्री मुफ़्त है। {{APP_NAME}} डेटा तभी ख़र्च करता है जब आप कुछ डाउनलोड करें या ऑनलाइन देखें।'],
  ['भाषा कैसे बदलूँ?', 'मेन्यू खोलें और <b>भाषा</b> पर टैप करें। पाठ्यपुस्तकों की भाषा आपकी प्रोफ़ाइल का माध्यम तय करता है।'],
  ['मेरा प्रमाणपत्र कहाँ है?', 'बैच के चलते कोर्स के सभी पाठ पूरे करें। फिर प्रमाणपत्र आपकी <b>प्रोफ़ाइल</b> में दिखेगा।'],
  ['जिस दोस्त के पास {{APP_NAME}} नहीं है, उसे {{APP_NAME}} कैसे दूँ?', 'मेन्यू में <b>सेटिंग</b> खोलें और ऐप को लिंक या फ़ाइल के रूप में शेयर करें।'],
];

/**
 * Urdu runs from right to left, so an editor may show the parts of a line in another order than
 * the string holds them. In faqMsg the placeholder is the first thing in the string, wherever it
 * appears on the screen. It keeps its Latin letters and double braces in every language, because a
 * translated placeholder would no longer match the one in the other texts.
 */
const CONSTANTS_URDU: typeof CONSTANTS = {
  help: 'مدد',
  faqMsg: '{{APP_NAME}} کے بارے میں اکثر پوچھے جانے والے سوالوں کے جواب یہاں پڑھیں۔',
  resolveMsg: 'جواب پڑھنے کے لیے سوال پر ٹیپ کریں۔',
  helpMsg: 'کیا اس سے مدد ملی؟',
  noMsg: 'نہیں',
  yesMsg: 'ہاں',
  thanksMsg: 'بتانے کا شکریہ۔',
  sorryMsg: 'ہمیں افسوس ہے',
  knowMoreMsg: 'آپ کیا جاننا چاہتے تھے؟',
  typeHere: 'یہاں لکھیں …',
  submitButton: 'بھیجیں',
  reportIssueMsg: 'کوئی اور مسئلہ بتائیں',
  reportIssue: 'مسئلہ بتائیں',
  explainMsg: 'بتائیں کہ کیا ٹھیک نہیں ہوا۔ آپ کا پیغام ای میل میں کھلے گا، جسے آپ بھیجنے سے پہلے پڑھ سکتے ہیں۔',
  tellMoreMsg: 'آپ جتنا زیادہ بتائیں گے، ہم اتنی اچھی مدد کر سکیں گے۔',
  charactersLeft: 'حروف باقی',
  triggerEmailMsg: 'اگلے مرحلے میں آپ کی ای میل ایپ کھلے گی۔',
  initiateEmailButton: 'ای میل لکھیں',
};

/**
 * The same ten pairs in the order of the English list. The position in the array decides which
 * text is the question, not the side on which an editor draws it. When editing, keep the opening
 * and closing bold tags in their logical order around the word, even if they look swapped.
 */
const FAQS_URDU = [
  ['اپنی جماعت کی درسی کتاب کیسے تلاش کروں؟', 'اپنی پروفائل میں بورڈ، میڈیم اور جماعت چنیں۔ پھر <b>لائبریری</b> میں ان کی درسی کتابیں سب سے پہلے نظر آئیں گی۔'],
  ['میری درسی کتاب میں چوکور کوڈ کیا ہے؟', 'اسے {{APP_NAME}} سے اسکین کریں: اس باب کے اسباق کھل جائیں گے۔ آپ کوڈ کے نیچے لکھے چھ حروف بھی ٹائپ کر سکتے ہیں۔'],
  ['کیا میں انٹرنیٹ کے بغیر پڑھ سکتا ہوں؟', 'ہاں۔ درسی کتاب یا سبق کھولیں اور ایک بار <b>ڈاؤن لوڈ</b> کریں۔ اس کے بعد وہ انٹرنیٹ کے بغیر بھی کھلے گا۔'],
  ['فون میں جگہ کیسے خالی کروں؟', '<b>ڈاؤن لوڈ</b> کھولیں، جس کی ضرورت نہیں اسے چنیں اور <b>حذف کریں</b> پر ٹیپ کریں۔ اسے کبھی بھی دوبارہ ڈاؤن لوڈ کر سکتے ہیں۔'],
  ['کیا میں اور میرا بھائی ایک ہی فون استعمال کر سکتے ہیں؟', 'ہاں۔ <b>صارفین اور گروپ</b> میں دونوں کو شامل کریں۔ ہر ایک کی پیش رفت الگ رہتی ہے۔'],
  ['کیا مجھے اکاؤنٹ چاہیے؟', 'درسی کتابوں اور اسباق کے لیے نہیں۔ کورس میں شامل ہونے اور فون بدلنے پر پیش رفت محفوظ رکھنے کے لیے سائن ان کریں۔'],
  ['کیا {{APP_NAME}} کے پیسے لگتے ہیں؟', 'نہیں۔ {{APP_NAME}} اور اس کا سارا مواد مفت ہے۔ {{APP_NAME}} ڈیٹا تبھی خرچ کرتی ہے جب آپ کچھ ڈاؤن لوڈ کریں یا آن لائن دیکھیں۔'],
  ['زبان کیسے بدلوں؟', 'مینیو کھولیں اور <b>زبان</b> پر ٹیپ کریں۔ درسی کتابوں کی زبان آپ کی پروفائل کا میڈیم طے کرتا ہے۔'],
  ['میرا سرٹیفکیٹ کہاں ہے؟', 'بیچ کے چلتے کورس کے سارے اسباق مکمل کریں۔ پھر سرٹیفکیٹ آپ کی <b>پروفائل</b> میں نظر آئے گا۔'],
  ['جس دوست کے پاس {{APP_NAME}} نہیں ہے، اسے {{APP_NAME}} کیسے دوں؟', 'مینیو میں <b>سیٹنگز</b> کھولیں اور ایپ کو لنک یا فائل کے طور پر شیئر کریں۔'],
];

/**
 * Turns each pair into an object: ['Where is my certificate?', 'Finish all lessons …'] becomes a
 * topic with the question and a description with the answer. The order of the pairs is kept, an
 * empty list gives an empty faqs, and a third cell would be dropped. The label table is passed on
 * as the same object, not copied. Inside this module the name hides the browser's global document.
 */
const document = (constants: typeof CONSTANTS, faqs: string[][]) => ({ constants, faqs: faqs.map(([topic, description]) => ({ topic, description })) });

/** The help documents by language. */
export const faq: Record<string, ReturnType<typeof document>> = {
  en: document(CONSTANTS, FAQS),
  hi: document(CONSTANTS_HINDI, FAQS_HINDI),
  ur: document(CONSTANTS_URDU, FAQS_URDU),
};
