import type { Json } from '../http';
import { rows } from './names';

/**
 * Who can sign in, all with the same password. Meera teaches in a state school; Arjun learns; Farida is new: she still
 * has to accept the terms, say where she lives and answer her state's invitation. Sunita is like her, but has named
 * her class; Imran only has new terms to accept. Rohan may sign in but isn't part of
 * the partner's programme, and Leela's account is blocked.
 */
export const PASSWORD = 'namaste';

const ACCOUNTS = rows(`
  meera.joshi  | Meera  | Joshi  | teacher | vasantpur-channel | 9800000001 | vasantpur | vasantpur-amrapur
  arjun.verma  | Arjun  | Verma  | student | sample-channel    | 9800000002 | suryagarh | suryagarh-hiranpur
  kavita.rao   | Kavita | Rao    | teacher | sample-channel    | 9800000011 | neelkot   | neelkot-himsagar
  deepa.menon  | Deepa  | Menon  | teacher | sample-channel    | 9800000012 | vasantpur | vasantpur-amrapur
  anita.rao    | Anita  | Rao    | teacher | vasantpur-channel | 9800000031 | vasantpur | vasantpur-amrapur
  suresh.pillai | Suresh | Pillai | teacher | sample-channel   | 9800000032 | suryagarh | suryagarh-sonbarsa
  farida.khan  | Farida | Khan   | teacher | sample-channel    | 9800000003 |           |
  sunita.patil | Sunita | Patil  | teacher | sample-channel    | 9800000021 |           |
  imran.sheikh | Imran  | Sheikh | teacher | suryagarh-channel | 9800000022 |           |
  rohan.das    | Rohan  | Das    | teacher | sample-channel    | 9800000004 | neelkot   | neelkot-himsagar
  leela.nair   | Leela  | Nair   | teacher | sample-channel    | 9800000005 |           |
`);

const FRAMEWORKS: Record<string, Json> = {
  'meera.joshi': {
    id: ['vasantpur-board'],
    board: ['Vasantpur State Board'],
    medium: ['English', 'Hindi'],
    gradeLevel: ['Class 6', 'Class 7', 'Class 8'],
    subject: ['Science', 'Mathematics'],
  },
  'anita.rao': {
    id: ['vasantpur-board'],
    board: ['Vasantpur State Board'],
    medium: ['English'],
    gradeLevel: ['Class 6', 'Class 7'],
    subject: ['English', 'Mathematics', 'Science'],
  },
  'suresh.pillai': { id: ['suryagarh-board'], board: ['Suryagarh State Board'], medium: ['English'], gradeLevel: ['Class 6'] },
  'arjun.verma': { id: ['suryagarh-board'], board: ['Suryagarh State Board'], medium: ['Hindi'], gradeLevel: ['Class 8'] },
  'kavita.rao': { id: ['neelkot-board'], board: ['Neelkot State Board'], medium: ['Urdu'], gradeLevel: ['Class 3'] },
  'deepa.menon': { id: ['vasantpur-board'], board: ['Vasantpur State Board'], medium: ['English'], gradeLevel: ['Class 7'] },
  'sunita.patil': { id: ['vasantpur-board'], board: ['Vasantpur State Board'], medium: ['English'], gradeLevel: ['Class 7'] },
  'imran.sheikh': { id: ['suryagarh-board'], board: ['Suryagarh State Board'], medium: ['Hindi'], gradeLevel: ['Class 8'] },
  'rohan.das': { id: ['neelkot-board'], board: ['Neelkot State Board'], medium: ['Urdu'], gradeLevel: ['Class 5'] },
};

export interface AccountSource {
  id: string;
  userName: string;
  firstName: string;
  lastName: string;
  role: string;
  tenant: string;
  email: string;
  phone: string;
  places: string[];
  framework?: Json;
  isNew: boolean;
  isBlocked: boolean;
  isInProgramme: boolean;
}

export const accounts: AccountSource[] = ACCOUNTS.map(([userName, firstName, lastName, role, tenant, phone, ...places]) => ({
  id: `user-${userName.replace('.', '-')}`,
  userName,
  firstName,
  lastName,
  role,
  tenant,
  email: `${userName}@example.org`,
  phone,
  places: places.filter(Boolean),
  framework: FRAMEWORKS[userName],
  isNew: ['farida.khan', 'sunita.patil', 'imran.sheikh'].includes(userName),
  isBlocked: userName === 'leela.nair',
  isInProgramme: userName !== 'rohan.das',
}));

/** The proposal to move a teacher of no state into her state's organisation, and the teacher ids that the state knows. */
export const INVITATION = { category: 'OrgMigrationAction', data: { prospectChannels: ['vasantpur', 'suryagarh'] } };
export const TEACHER_IDS = ['VP-2041', 'SG-1187'];
/** Teacher ids whose check fails, with the status of that failure. */
export const FAILING_TEACHER_IDS: Record<string, number> = { 'VP-404': 404, 'VP-429': 429 };
