/*
 * Renders the reader as a string of HTML sections, one for each entry of `readerPages`. The
 * position of an entry decides both its printed number and the moment of the water scene drawn at
 * its head, so the list of moments must follow the order of the pages and cover them all. The
 * styles are exported apart, and the string holds none of them.
 */
import { waterScene } from '../content/water-scene';
import { readerPages, type ReaderPage } from './reader-pages';

/** The moment of the water cycle that stands at the head of each page. */
const MOMENTS = [2, 24, 14, 27, 36, 39, 52, 46, 49, 55, 58, 43];

export const READER_STYLE = `
  section { position: relative; height: 259mm; break-after: page; font-size: 15px; line-height: 1.55; }
  section:last-child { break-after: auto; }
  h1 { margin: 0 0 12px; font-size: 28px; color: #10788a; } h2 { margin: 0 0 4px; font-size: 16px; color: #10788a; }
  p { margin: 0 0 10px; } svg { display: block; width: 440px; margin: 0 auto 12px; border-radius: 8px; }
  table { width: 100%; margin: 0 0 14px; font-size: 13px; border-spacing: 0 2px; } caption { text-align: start; font-weight: bold; }
  th { width: 170px; text-align: start; font-weight: normal; }
  td span { display: inline-block; height: 13px; margin-right: 6px; vertical-align: middle; background: #2b87c8; }
  aside { margin-bottom: 12px; padding: 10px 14px 2px; border-left: 5px solid #ffb03a; background: #fff6e3; }
  ol { margin: 0; padding-left: 22px; } li { height: 52px; border-bottom: 1px dotted #9aa7b5; }
  footer { position: absolute; inset: auto 0 0; display: flex; justify-content: space-between; font-size: 12px; color: #52606d; }`;

function page({ title, text, chart, bars, activity, questions }: ReaderPage, i: number): string {
  // The longest bar fills 80% of its cell and the others scale to it, so values of 50 and 200 get
  // widths of 20% and 80%.
  const largest = Math.max(...bars.map(([, value]) => value));
  const rows = bars.map(
    ([name, value]) =>
      `<tr><th>${name}<td><span style="width: ${(value / largest) * 80}%"></span>${value.toLocaleString('en-IN')}`,
  );
  // The texts go in as markup. Joining with an opening tag works because HTML lets `p`, `li`,
  // `tr`, `th` and `td` go without a closing one.
  return `<section><h1>${i + 1}. ${title}</h1>${waterScene(MOMENTS[i])}<p>${text.join('<p>')}</p>
    <table><caption>${chart}</caption>${rows.join('')}</table>
    <aside><h2>Try it</h2><p>${activity}</p></aside>
    <h2>Think and write</h2><ol><li>${questions.join('<li>')}</ol>
    <footer><span>A Year of Water · Class 7</span><span>${i + 1}</span></footer></section>`;
}

export const reader = (): string => readerPages.map(page).join('');
