import type { ContentData } from '@sdk';
import { ContentConstants } from '@src/app/constants';
import type { TextKey } from '@src/texts';

export interface DetailRow {
  title: TextKey;
  /** What the title has in place of "%s". */
  name?: string;
  value?: string;
  /** A value in the user's language. */
  note?: TextKey;
  url?: string;
}

/** Texts and lists of texts as one line. Servers send either for most fields. */
export const joined = (...values: unknown[]): string => values.flat().filter(Boolean).join(', ');

/** What unfolds below a lesson's description: a row for each thing that its metadata tells. */
export function detailRows(data: Partial<ContentData>, appName: string): DetailRow[] {
  const { origin, originData } = data;
  const rows: (DetailRow | false)[] = [
    row('MEDIUM', data.medium),
    row('CLASS', data.gradeLevel),
    row('SUBJECT', data.subject),
    licenceRow(data),
    row('CREATORS', joined(data.creators, data.creator), appName),
    row('PUBLISHED_BY', data.organisation, appName),
    row('AUTHOR', data.author),
    row('COPYRIGHT', data.copyright && joined(data.copyright, data.copyrightYear)),
    row('ATTRIBUTIONS', joined(data.attributions, data.contributors, data.creators)),
    !!origin && { title: 'ORIGINAL_CONTENT_DATA', note: originData ? undefined : 'NOT_AVAILABLE' },
    row('ORIGINAL_CONTENT', originData?.name),
    row('ORIGINAL_AUTHOR', originData?.author),
    !!originData?.license && { title: 'MULTIPLE_LICENSE', name: originData.license },
    row('PUBLISHED_BY', originData?.organisation, appName),
  ];
  return rows.filter((each) => !!each);
}

function row(title: TextKey, field: unknown, name?: string): DetailRow | false {
  const value = joined(field);
  return !!value && { title, name, value };
}

function licenceRow({ license, licenseDetails }: Partial<ContentData>): DetailRow {
  const plain = license || ContentConstants.DEFAULT_LICENSE;
  if (!Object.keys(licenseDetails ?? {}).length) return { title: 'LICENSE', value: plain };
  const { name = plain, description, url } = licenseDetails!;
  return { title: 'MULTIPLE_LICENSE', name, value: description, url };
}
