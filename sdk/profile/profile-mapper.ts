/*
 * Translates a profile between its object form and its database row: lists become text joined by
 * commas and gradeValue becomes JSON, and the two directions must change together.
 */
import type { Row } from '../db/types';
import { parseRecord } from '../util/parse-record';
import type { Profile, ProfileSource, ProfileType } from './types';

/**
 * Null or empty text gives [], where a bare split would give ['']. Items must hold no comma: ['a',
 * 'b'] is stored as 'a,b' and cut there again.
 */
const toList = (text: unknown) => (text ? String(text).split(',') : []);
const toText = (list: string[] | undefined) => (list ?? []).join(',');

export const ProfileMapper = {
  /** All but the time of creation, which no update changes. */
  toRow(profile: Profile): Row {
    return {
      uid: profile.uid,
      handle: profile.handle,
      medium: toText(profile.medium),
      board: toText(profile.board),
      subject: toText(profile.subject),
      profile_type: profile.profileType,
      grade: toText(profile.grade),
      syllabus: toText(profile.syllabus),
      source: profile.source,
      grade_value: profile.gradeValue ? JSON.stringify(profile.gradeValue) : '',
    };
  },

  fromRow(row: Row): Profile {
    // Reads created_at, which toRow leaves out; whoever inserts a row has to add it.
    return {
      uid: row['uid'] as string,
      handle: row['handle'] as string,
      createdAt: row['created_at'] as number,
      medium: toList(row['medium']),
      board: toList(row['board']),
      subject: toList(row['subject']),
      profileType: row['profile_type'] as ProfileType,
      grade: toList(row['grade']),
      syllabus: toList(row['syllabus']),
      source: row['source'] as ProfileSource,
      gradeValue: parseRecord<Record<string, string>>(row['grade_value']) ?? '',
    };
  },
};
