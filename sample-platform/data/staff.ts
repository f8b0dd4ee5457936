import type { Json } from '../http';
import { rows } from './names';
import { STATE_TENANT } from './organisations';

/** The teacher whose profile has everything. */
export const STATE_TEACHER = { id: 'user-anita-rao', userName: 'anita.rao', name: 'Anita Rao' };

/** What she has made: a course, a textbook, a practice and a worksheet. */
export const CONTRIBUTIONS = ['inclusive', 'evs3', 'measuring', 'rust'];

const ROLES = rows(`
  PUBLIC           | Public
  CONTENT_CREATOR  | Content Creator
  CONTENT_REVIEWER | Content Reviewer
  COURSE_MENTOR    | Course Mentor
  BOOK_CREATOR     | Book Creator
`).map(([id, name]) => ({ id, name }));

/** id | name | joined on | district | block */
const ORGANISATIONS = rows(`
  ${STATE_TENANT}    | Department of Education, Vasantpur    | 2015-06-01 |            |
  chandanpur-centre  | Teachers’ Resource Centre, Chandanpur | 2021-08-16 | Chandanpur | Nadi Par
  amrapur-school     | Government Middle School, Amrapur     | 2016-07-04 | Amrapur    | Purana Bazar
`).map(([organisationId, orgName, orgjoindate, district, block]) => ({
  organisationId,
  orgName,
  orgjoindate,
  roles: ROLES.slice(0, 4).map(({ id }) => id),
  locations: Object.entries({ state: 'Vasantpur', district, block }).flatMap(([type, name]) => (name ? { type, name } : [])),
}));

const medal = (colour: string, sign: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="80" height="96" viewBox="0 0 80 96">
  <path d="M22 56 14 94l26-12 26 12-8-38z" fill="${colour}" opacity=".6"/><circle cx="40" cy="38" r="36" fill="${colour}"/>
  <circle cx="40" cy="38" r="29" fill="none" stroke="#fff" stroke-width="2"/><path d="${sign}" fill="#fff"/></svg>`;

/** Badges and portraits, by their file names. */
export const USER_PICTURES = new Map([
  ['mentor.svg', medal('#e0a100', 'm40 18 6 13 14 2-10 10 2 14-12-7-12 7 2-14-10-10 14-2z')],
  ['author.svg', medal('#168e64', 'M22 26q9-3 17 2v24q-8-5-17-2zm36 0q-9-3-17 2v24q8-5 17-2z')],
  ['reviewer.svg', medal('#c2452d', 'm23 39 5-5 8 8 17-17 5 5-22 22z')],
  [
    'portrait.svg',
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><path d="M0 0h96v96H0z" fill="#fdebd0"/>
      <ellipse cx="48" cy="98" rx="34" ry="30" fill="#3f6fa8"/><circle cx="48" cy="40" r="20" fill="#b57a50"/>
      <path d="M27 40a21 22 0 0 1 42 0q-6-12-21-11-15-1-21 11z" fill="#2b2118"/></svg>`,
  ],
]);

/** What the records of some users hold besides the usual, by user name. Pictures are named by their files. */
export const DETAILS: Record<string, Json> = {
  [STATE_TEACHER.userName]: {
    stateValidated: true,
    recoveryEmail: 'rao.family@example.org',
    organisations: ORGANISATIONS,
    roleList: ROLES,
    badgeAssertions: ['mentor.svg', 'author.svg', 'reviewer.svg'].map((badgeClassImage) => ({ badgeClassImage })),
  },
  // Her school has signed her up: the platform can't reach her.
  'farida.khan': { email: '', emailVerified: false, phone: '', phoneVerified: false },
  'suresh.pillai': { email: '', emailVerified: false, avatar: 'portrait.svg' },
};
