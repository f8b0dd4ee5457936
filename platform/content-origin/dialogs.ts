// The sandbox opens no dialogs, by which old quizzes ask, and say whether an answer was right. These don't stop the page.
import { known, repetition, stop, take, type Answer } from './again';

interface Question {
  text: string;
  /** Without one there is nothing to choose. */
  no?: Answer;
  proposal?: string;
}

const NOTICES = 'unread notices';

/** What was said, and isn't read yet. The next page shows it, too. */
const unread: string[] = [];
/** Settles when nothing more stands on the screen. */
let shown: Promise<unknown> = Promise.resolve();
let isAsking = false;

/** How many of the known answers the script that runs has had again. */
let taken = 0;

take<string[]>(NOTICES, []).forEach(say);
addEventListener('pagehide', () => unread.length && sessionStorage.setItem(NOTICES, JSON.stringify(unread)));
addEventListener('load', () => setTimeout(() => tell([])));

/** Before a script runs again. */
function tell(answers: Answer[]): void {
  known.answers = answers;
  taken = 0;
}

function say(text: string): void {
  unread.push(text);
  shown = shown.then(() => show({ text })).then(() => unread.shift());
}

/** Those of a page, which may be one that a script has written into a frame. */
export const dialogsOf = (page: Window) => ({
  alert(text: unknown = ''): void {
    // Else it was said before the question for which the script has been stopped.
    if (taken === known.answers.length) say(String(text));
  },
  confirm: (text: unknown = '') => ask(page, { text: String(text), no: false }),
  prompt: (text: unknown = '', proposal: unknown = '') =>
    ask(page, { text: String(text), no: null, proposal: String(proposal) }),
});

/** Stops the script by an error, and lets it run once more when the answer is there. */
function ask(page: Window, question: Question & { no: Answer }): Answer {
  if (taken < known.answers.length) return known.answers[taken++];
  const repeat = repetition(page);
  if (!repeat) return question.no;
  if (!isAsking) {
    isAsking = true;
    const former = known.answers;
    const goOn = (answer: Answer) => {
      isAsking = false;
      tell([...former, answer]);
      repeat();
      tell([]);
    };
    shown = shown
      .then(() => show(question))
      .then(goOn)
      .catch(console.error);
  }
  return stop('The learner is asked.');
}

const make = <Name extends keyof HTMLElementTagNameMap>(name: Name, style: string, properties: object) => {
  const element = Object.assign(document.createElement(name), properties);
  element.style.cssText = style;
  return element;
};

/** Out of reach of the page's own styles. */
function show({ text, no, proposal }: Question): Promise<Answer> {
  const words = make('p', 'margin: 0 0 16px; white-space: pre-wrap; overflow-wrap: anywhere', { textContent: text });
  const field = make('input', 'display: block; width: 100%; box-sizing: border-box; margin: 0 0 16px; font: inherit', {
    value: proposal,
  });
  const button = 'min-width: 88px; min-height: 44px; margin-inline-end: 8px; font: inherit';
  const ok = make('button', button, { textContent: 'OK', value: 'ok' });
  const cancel = make('button', button, { textContent: '✕', ariaLabel: 'Cancel' });
  const form = make('form', '', { method: 'dialog' });
  form.append(words, ...(proposal === undefined ? [] : [field]), ok, ...(no === undefined ? [] : [cancel]));
  const look = 'max-width: 80vw; border: 0; border-radius: 8px; font: 16px/1.4 system-ui, sans-serif';
  const dialog = make('dialog', look, { dir: 'auto' });
  dialog.append(form);
  const holder = document.createElement('div');
  holder.attachShadow({ mode: 'open' }).append(dialog);
  document.documentElement.append(holder);
  dialog.showModal();
  return new Promise((resolve) => {
    dialog.onclose = () => {
      holder.remove();
      resolve(dialog.returnValue ? (proposal === undefined ? true : field.value) : (no ?? null));
    };
  });
}
