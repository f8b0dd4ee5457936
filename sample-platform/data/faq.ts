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

const FAQS = [
  ['How do I find the textbook of my class?', 'Choose your board, medium and class in your profile. The <b>Library</b> then shows their textbooks first.'],
  ['What is the square code in my textbook?', 'Scan it with {{APP_NAME}}: it opens the lessons that belong to the chapter. You can also type the six signs below it.'],
  ['Can I learn without a connection?', 'Yes. Open a textbook or a lesson and tap <b>Download</b> once. From then on it opens without a connection.'],
  ['How do I free space on my phone?', 'Open <b>Downloads</b>, choose what you no longer need and tap <b>Delete</b>. You can download it again at any time.'],
  ['Can my brother and I use the same phone?', 'Yes. Add a user for each of you under <b>Users and groups</b>. Everybody keeps his own progress.'],
  ['Do I need an account?', 'Not for textbooks and lessons. Sign in to join a course and to keep your progress when you change your phone.'],
];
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

const FAQS_HINDI = [
  ['अपनी कक्षा की पाठ्यपुस्तक कैसे ढूँढूँ?', 'अपनी प्रोफ़ाइल में बोर्ड, माध्यम और कक्षा चुनें। फिर <b>लाइब्रेरी</b> में उनकी पाठ्यपुस्तकें सबसे पहले दिखेंगी।'],
  ['क्या मैं बिना इंटरनेट के पढ़ सकता हूँ?', 'हाँ। पाठ्यपुस्तक या पाठ खोलें और एक बार <b>डाउनलोड</b> करें। उसके बाद वह बिना इंटरनेट के भी खुलेगा।'],
];

const document = (constants: typeof CONSTANTS, faqs: string[][]) => ({ constants, faqs: faqs.map(([topic, description]) => ({ topic, description })) });

/** The help documents by language. */
export const faq: Record<string, ReturnType<typeof document>> = { en: document(CONSTANTS, FAQS), hi: document(CONSTANTS_HINDI, FAQS_HINDI) };
