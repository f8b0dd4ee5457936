import type { CourseCertificate, EnrolledCourse, ServerProfile } from '@sdk';

const COMPLETED = 2;

export interface TrainingCertificateEntry {
  courseId: string;
  courseName?: string;
  dateTime?: string;
  certificate?: CourseCertificate;
}

/** The names of the user's roles in her first organisation. Everybody is "public", so that says nothing. */
export function formatRoles({ organisations, roleList }: Partial<ServerProfile>): string[] {
  return (organisations?.[0]?.roles ?? [])
    .flatMap((id) => roleList?.find((role) => role.id === id)?.name ?? [])
    .filter((name) => name.toLowerCase() !== 'public');
}

/** The user's only organisation; of several, the one below the root that she joined first. */
export function shownOrganisation({ organisations, rootOrgId }: Partial<ServerProfile>) {
  if (!organisations || organisations.length < 2) return organisations?.[0];
  return organisations
    .filter(({ organisationId }) => organisationId !== rootOrgId)
    .sort((a, b) => (a.orgjoindate ?? '').localeCompare(b.orgjoindate ?? ''))
    .at(0);
}

/** The completed courses, each with its first certificate. */
export function mapTrainingsToCertificates(courses: EnrolledCourse[]): TrainingCertificateEntry[] {
  return courses
    .filter(({ status }) => status === COMPLETED)
    .map(({ courseId, courseName, dateTime, certificates }) => ({
      courseId,
      courseName,
      dateTime,
      certificate: certificates?.[0],
    }));
}
