import type { InputSignal, Type } from '@angular/core';
import type { TextKey } from '@src/texts';

/** What the table reads of a row, besides its columns. */
export interface AssessmentRow {
  qid?: string;
  uid?: string;
  /** Makes it the row of a group's member. */
  userName?: string;
  /** In a member's row, the content's name. */
  name?: string;
  contentId?: string;
}

export interface AssessmentColumn<Row> {
  name: TextKey;
  prop: keyof Row & string;
  /** The number behind the text of `prop`: as texts, "10/10" would come before "2/10". */
  sortBy?: keyof Row;
}

export type AssessmentColumns<Row> = readonly [AssessmentColumn<Row>, AssessmentColumn<Row>, AssessmentColumn<Row>];

export interface AssessmentData<Row> {
  uiRows: Row[];
  totalScore?: number | string;
  /** The score that the content declares. Without one, the score is shown out of `maxTotalScore`. */
  totalQuestionsScore?: number;
  maxTotalScore?: number;
  uiTotalTime?: string;
  /** Whose report it is: that decides the labels of the card, and what a tap on a row records. */
  fromUser?: boolean;
  fromGroup?: boolean;
  /** False hides the card. */
  showResult?: boolean;
  /** The popup that is given a tapped row. */
  popupCallback?: Type<{ callback: InputSignal<Row> }>;
  /** The score that the content declares, for the report of a tapped member. */
  questionsScore?: number;
}
