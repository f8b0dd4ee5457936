/*
 * Serves the few web pages and help documents to which the app links outside itself. The handlers
 * build their answers from constants and the faq data and keep no state.
 */
import { TERMS_VERSION } from '../accounts';
import { faq } from '../data/faq';
import { Refusal, Reply, type Route } from '../http';
import { page } from '../pages';

const APP_NAME = 'Quorvel';

/** The platform's web site, as far as the app leads there. Shared links are not here: they open the app itself. */
export const siteRoutes: Route[] = [
  [
    'GET /help/:name',
    'open',
    ({ params: { name } }) => {
      if (name === 'index.html') {
        // The index is made from the English entries only. Topics and descriptions go in as
        // markup, and the app name is filled in once over the joined text.
        const entries = faq['en'].faqs.map(({ topic, description }) => `<h2>${topic}</h2><p>${description}</p>`);
        return page('Help', `<h1>Help</h1>${entries.join('').replaceAll('{{APP_NAME}}', APP_NAME)}`);
      }
      // The language is taken from the file name: "faq-hi.json" looks up "hi". A language without
      // an entry ends in the 404.
      const document = faq[/^faq-(\w+)\.json$/.exec(name)?.[1] ?? ''];
      if (!document) throw new Refusal(404, 'RESOURCE_NOT_FOUND', 'There is no help in this language.');
      // The document goes out as it is stored: here the name placeholder is not filled in, unlike
      // on the index page.
      return new Reply(200, document);
    },
  ],
  [
    'GET /store/details',
    'open',
    () =>
      page(
        `Get ${APP_NAME}`,
        `<h1>Get the newest ${APP_NAME}</h1>
          <p>In a browser the app updates itself. Close all of its tabs, then open it again.</p>
          <p class="note">This page stands for the app store. The build value APP_STORE_URL names the real one.</p>`,
      ),
  ],
  [
    'GET /term-of-use.html',
    'open',
    () =>
      page(
        'Terms of use',
        `<h1>Terms of use</h1><p class="note">Version ${TERMS_VERSION}</p>
          <p>${APP_NAME} is free for everybody who learns or teaches. What you find here may be shared under the licence that is named with it.</p>
          <p>We keep your name, your school and your progress so that you can go on learning on any phone. We do not sell them.</p>`,
      ),
  ],
];
