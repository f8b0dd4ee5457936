// What the monkey chooses from.
import { SAMPLE_LINKS } from '../../sample-platform/data/links';

/** No menu leads to these. */
export const TYPED_ADDRESSES = ['/user-and-groups', '/reports', '/resources', '/notification'];

/** One of each kind, and some that can't be played or downloaded. */
const LESSONS = `water-reader water-cycle water-check rain-gauge drop-story water-film water-link water-states say-aloud
  water-exam leaf-quiz tank-no-package tank-breaks lost-pdf odd-type lost-media no-start`.split(/\s+/);

export const LINKS = [
  // A certificate is a page of the server, and a campaign's link has the server's name in it.
  ...SAMPLE_LINKS.map(({ address }) => address).filter((address) => /^\/(play|explore-course)/.test(address)),
  ...LESSONS.map((id) => `/play/content/${id}`),
];

/** What the camera sees. */
export const CODES = ['WA7E03', 'SC6E00', 'SC8E01', 'EV3E03', 'LESSON', 'SHARED', 'BUNDLE', 'COURSE', 'UNUSED'];

export const ACCOUNTS = ['meera.joshi', 'deepa.menon', 'anita.rao', 'arjun.verma', 'suresh.pillai', 'sunita.patil'];

export const WORDS = [
  ...['water', 'class', 'magnits', 'xylophone', 'Asha', 'मीरा', 'زویا'],
  ...['123456', '7000012345', 'bad.day@example.org', 'VP-2041'],
  ...['', ' ', `'"<b>\\%_(*`, 'long '.repeat(300)],
];

export const FAILING_PATHS = [
  '/api/',
  '/api/course/',
  '/api/content/',
  '/quorvel/api/',
  '/packages/',
  '/content-files/',
];

export const FAILURES = [
  { status: 500 },
  { status: 404 },
  { status: 401 },
  // The login page of a public Wi-Fi.
  { status: 200, body: '<html>Please sign in</html>' },
  { drop: true },
  { cutAfter: 100 },
  { delay: 1000 },
];
