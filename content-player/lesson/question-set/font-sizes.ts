import { globalConfig } from '../../core/state';

interface Marked {
  text: string;
}

interface QuestionItem {
  pluginId: string;
  type: string;
  /** The question as JSON text. */
  data: { __cdata: string };
}

interface Question {
  question: Marked;
  options: Marked[];
  option: { optionsLHS: Marked[]; optionsRHS: Marked[] };
}

interface StageOfQuestions {
  /** Markup gives a single question as itself, and several as a list. */
  'org.drovan.questionset'?: { 'org.drovan.question': QuestionItem | QuestionItem[] | Record<string, QuestionItem> };
}

const STYLED_START = '<p><span';
const minimum = (): string => globalConfig.value.questionMinFontSize;
const sizedParagraph = (): string => `<p style="font-size:${minimum()};">`;

/** The record's text, in letters of at least the minimum size. */
export function changeFontSize({ text }: Marked): string {
  if (!text.includes(STYLED_START)) return text.replaceAll('<p>', sizedParagraph());
  if (!text.startsWith(STYLED_START)) return text;
  // In a template nothing loads and nothing runs.
  const markup = Object.assign(document.createElement('template'), { innerHTML: text });
  const { style } = markup.content.querySelector('span')!;
  if (!(parseFloat(style.fontSize) <= parseFloat(minimum()))) return text;
  style.fontSize = minimum();
  return markup.innerHTML;
}

export function changeOptionsFontSize<Option extends Marked>(options: Option[], type: string): Option[] {
  if (type === 'mcq') return options.map((option) => ({ ...option, text: changeFontSize(option) }));
  if (type !== 'mtf') return options;
  // A stage that is shown again brings the options as they were left.
  const wrapped = (text: string) => (text.startsWith(sizedParagraph()) ? text : `${sizedParagraph()}${text}</p>`);
  return options.map((option) => ({ ...option, text: wrapped(option.text) }));
}

export function checkOptionsFontSize(item: QuestionItem): QuestionItem {
  const raised = (options: Marked[]) => changeOptionsFontSize(options, item.type);
  switch (item.pluginId) {
    case 'org.drovan.questionunit.mcq':
    case 'org.drovan.questionunit.sequence':
      return rewrite(item, (question) => (question.options = raised(question.options)));
    case 'org.drovan.questionunit.mtf':
      return rewrite(item, ({ option }) => {
        option.optionsLHS = raised(option.optionsLHS);
        option.optionsRHS = raised(option.optionsRHS);
      });
    default:
      return item;
  }
}

/** Raises the letters of a stage's questions in place. A question that can't be read ends the work. */
export function setDefaultFontSize({ stage }: { stage: StageOfQuestions }): void {
  try {
    const asked = stage['org.drovan.questionset']?.['org.drovan.question'] ?? [];
    for (const item of isQuestion(asked) ? [asked] : Object.values(asked)) {
      rewrite(item, ({ question }) => (question.text = changeFontSize(question)));
      checkOptionsFontSize(item);
    }
  } catch (error) {
    console.error('The letters of a question set were not raised', error);
  }
}

const isQuestion = (asked: object): asked is QuestionItem => 'pluginId' in asked;

function rewrite(item: QuestionItem, change: (question: Question) => void): QuestionItem {
  const question: Question = JSON.parse(item.data.__cdata);
  change(question);
  item.data.__cdata = JSON.stringify(question);
  return item;
}
