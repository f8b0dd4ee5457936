/*
 * Maps user types to label keys; `Record` makes the compiler demand every type.
 */
import { ProfileType } from '@sdk';
import type { TextKey } from '@src/texts';

export const USER_TYPE_LABELS: Record<ProfileType, TextKey> = {
  [ProfileType.TEACHER]: 'USER_TYPE_1',
  [ProfileType.STUDENT]: 'USER_TYPE_2',
  [ProfileType.OTHER]: 'USER_TYPE_3',
};
