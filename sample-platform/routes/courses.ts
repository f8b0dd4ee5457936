/*
 * Keeps enrolments and lesson progress in memory and serves the course routes from them. A user's
 * enrolments are filled from the samples at the first access and afterwards changed by enrolling,
 * unenrolling and progress updates. Completion is not stored but worked out at each listing, and a
 * finished course may carry a certificate. To fetch that, the client first has its address signed,
 * then opens the signed address, which needs no session.
 */
import { tokenPayload, isSignedWith, signToken } from '../tokens';
import type { Credentials } from '../access';
import type { Accounts } from '../accounts';
import { batches, collections, enrolments as samples, lessonsOf, type Batch } from '../content/library';
import { batchRecord } from '../content/batches';
import { certificate } from '../content/certificate';
import { FileReply, Refusal, Reply, type Call, type Json, type Route } from '../http';
import type { Content } from './content';

const DAY = 24 * 60 * 60 * 1000;
/**
 * Marks a finished lesson and, in the list of courses, a finished course. An unfinished course has
 * 0 there while no lesson is noted and 1 from the first one on.
 */
const DONE = 2;

interface State {
  status: number;
  progress: number;
  lastAccessTime: string;
}

interface Enrolment {
  /**
   * The batch as it was when the user joined. The list of courses puts the batch as the device
   * finds it now in its place.
   */
  batch: Batch;
  enrolledDate: string;
  states: Map<string, State>;
  lastReadContentId?: string;
}

/** Who takes part in which batch, and how far everybody is. */
class Enrolments {
  /**
   * The outer key is the user's id and the inner one the batch's, so a user has at most one
   * enrolment in a batch.
   */
  private readonly byUser = new Map<string, Map<string, Enrolment>>();

  constructor(private readonly accounts: Accounts) {}

  /**
   * Returns the stored map itself, and callers delete from it directly. The map stays even when it
   * is empty, so samples that a user has left don't come back.
   */
  of(userId: string, now: number): Map<string, Enrolment> {
    let own = this.byUser.get(userId);
    if (own) return own;
    // The map has to be stored before the loop, because `add` calls this method again. Without it
    // that call would start the filling anew and never end.
    this.byUser.set(userId, (own = new Map()));
    const userName = this.accounts.get(userId)?.sample;
    for (const { batchId, done } of samples.filter((sample) => sample.userName === userName)) {
      const enrolment = this.add(
        userId,
        batches.find((batch) => batch.id === batchId)!,
        now,
      );
      // `done` is a number of lessons: with 3, the first three of the course are noted as
      // complete, and the third becomes the one read last.
      for (const { id } of lessonsOf(collections.get(enrolment.batch.courseId)!).slice(0, done))
        this.note(enrolment, id, DONE, 100, now);
    }
    return own;
  }

  /**
   * An enrolment that exists for the same batch is replaced, and its progress goes with it.
   */
  add(userId: string, batch: Batch, now: number): Enrolment {
    const enrolment: Enrolment = { batch, enrolledDate: new Date(now).toISOString(), states: new Map() };
    this.of(userId, now).set(batch.id, enrolment);
    return enrolment;
  }

  /** Notes how far a lesson is. What was done stays done. */
  note(enrolment: Enrolment, contentId: string, status: number, progress: number, now: number): void {
    // Status and progress grow separately. After 2 and 100, a report of 1 and 40 leaves both as
    // they were, yet the access time and the lesson read last still move on.
    const before = enrolment.states.get(contentId);
    enrolment.lastReadContentId = contentId;
    enrolment.states.set(contentId, {
      status: Math.max(status, before?.status ?? 0),
      progress: Math.max(progress, before?.progress ?? 0),
      lastAccessTime: new Date(now).toISOString(),
    });
  }
}

/** With an organiser, tests can do what the people who run a batch do. */
export function courseRoutes(
  content: Content,
  accounts: Accounts,
  credentials: Credentials,
  hasOrganiser = false,
): Route[] {
  // Each call of `courseRoutes` gets a store of its own, so new routes start without earlier
  // enrolments.
  const enrolments = new Enrolments(accounts);
  // Searches only the batches that the calling device finds, so one id can exist for one device
  // and be refused to another.
  const batchOf = (id: unknown, call: Call): Batch => {
    const batch = content.batches(call).find((each) => each.id === id);
    if (!batch) throw new Refusal(404, 'RESOURCE_NOT_FOUND', 'There is no such batch.');
    return batch;
  };
  // Looks at the enrolments alone. A user can therefore still leave a batch that the device no
  // longer finds.
  const enrolmentOf = ({ userId, now, request }: Call): Enrolment => {
    const enrolment = enrolments.of(userId, now).get(request['batchId']);
    if (!enrolment) throw new Refusal(400, 'USER_NOT_ENROLLED_COURSE', 'The user does not take part in this batch.');
    return enrolment;
  };

  /** Those of batches that haven't been deleted. */
  const coursesOf = (call: Call): Json[] =>
    [...enrolments.of(call.userId, call.now).values()].flatMap((enrolment) => {
      const batch = content.batches(call).find(({ id }) => id === enrolment.batch.id);
      return batch ? enrolledCourse({ ...enrolment, batch }, call) : [];
    });

  const enrolledCourse = ({ batch, enrolledDate, states, lastReadContentId }: Enrolment, call: Call): Json => {
    const record = content.read(batch.courseId, call)!;
    const leaves = record['leafNodes'] as string[];
    // Counts over the lessons that the course has now. A finished lesson that is no longer among
    // them adds nothing.
    const progress = leaves.filter((id) => states.get(id)?.status === DONE).length;
    const isDone = progress === leaves.length;
    // The address built here is also the key to the download, which signs it only if it equals one
    // of these letter for letter.
    const proof = {
      id: `certificate-${batch.id}`,
      name: 'Certificate of completion',
      token: `QV-${batch.id}`,
      url: `${call.origin}/certificates/${call.userId}/${batch.id}.pdf`,
    };
    // The percentage is rounded down, so 2 of 3 lessons give 66, and 100 appears only when all are
    // done.
    return {
      identifier: batch.courseId,
      courseId: batch.courseId,
      contentId: batch.courseId,
      batchId: batch.id,
      userId: call.userId,
      courseName: record['name'],
      description: record['description'],
      courseLogoUrl: record['appIcon'],
      content: record,
      batch: batchRecord(batch, call.now),
      enrolledDate,
      dateTime: enrolledDate,
      active: true,
      leafNodesCount: leaves.length,
      progress,
      completionPercentage: Math.floor((progress / leaves.length) * 100),
      status: isDone ? DONE : Math.min(states.size, 1),
      lastReadContentId,
      lastReadContentStatus: states.get(lastReadContentId ?? '')?.status,
      contentStatus: JSON.stringify(Object.fromEntries([...states].map(([id, state]) => [id, state.status]))),
      certificates: isDone && batch.hasCertificate ? [proof] : [],
    };
  };

  // Moves a user from one batch to another, or just takes the user out when `to` is missing.
  // Progress does not move along: the new enrolment starts empty. The rules for enrolling are not
  // applied here.
  const organiser: Route = [
    'POST /_test/enrolments',
    'open',
    (call) => {
      const { userId, from, to } = call.json;
      enrolments.of(userId, call.now).delete(from);
      if (to) enrolments.add(userId, batchOf(to, call), call.now);
      return new Reply(204);
    },
  ];

  return [
    ...(hasOrganiser ? [organiser] : []),
    [
      'GET /api/course/v1/batch/read/:id',
      'user',
      (call) => ({ response: batchRecord(batchOf(call.params['id'], call), call.now) }),
    ],
    [
      'POST /api/course/v1/batch/list',
      'api',
      (call) => {
        // A batch must satisfy every filter, and for that one of the filter's values is enough.
        // Both sides are compared as text, so 1 and "1" are equal. Without filters all batches are
        // listed, the newest first.
        const filters = Object.entries((call.request['filters'] ?? {}) as Json);
        const found = content
          .batches(call)
          .map((batch) => batchRecord(batch, call.now))
          .filter((batch) =>
            filters.every(([name, wanted]) =>
              [wanted].flat().some((value) => [batch[name]].flat().map(String).includes(String(value))),
            ),
          )
          .sort((a, b) => b['createdDate'].localeCompare(a['createdDate']));
        return { response: { count: found.length, content: found } };
      },
    ],
    [
      'GET /api/course/v1/user/enrollment/list/:id',
      'user',
      (call) => {
        if (call.params['id'] !== call.userId) throw new Refusal(400, 'UNAUTHORIZED_USER', 'This is another user.');
        return { courses: coursesOf(call) };
      },
    ],
    [
      'POST /api/course/v1/enrol',
      'user',
      (call) => {
        const { userId, now, request } = call;
        const batch = batchOf(request['batchId'], call);
        if (enrolments.of(userId, now).has(batch.id))
          throw new Refusal(400, 'USER_ALREADY_ENROLLED_COURSE', 'The user takes part already.');
        if (batch.enrolmentType !== 'open')
          throw new Refusal(400, 'ENROLLMENT_TYPE_VALIDATION', 'Only invited users can take part.');
        // A negative `enrolmentEnd` means that enrolment is over, while 0 still lets the user in.
        if (batch.enrolmentEnd < 0)
          throw new Refusal(400, 'COURSE_BATCH_ENROLLMENT_ENDED', 'It is too late to take part.');
        enrolments.add(userId, batch, now);
        return { response: 'SUCCESS' };
      },
    ],
    [
      'POST /api/course/v1/unenrol',
      'user',
      (call) => {
        // `enrolmentOf` refuses users who don't take part. The noted progress goes with the
        // enrolment, so joining again starts from nothing.
        enrolments.of(call.userId, call.now).delete(enrolmentOf(call).batch.id);
        return { response: 'SUCCESS' };
      },
    ],
    [
      'POST /api/course/v1/content/state/read',
      'user',
      (call) => {
        const { batch, states } = enrolmentOf(call);
        const wanted = call.request['contentIds'] as string[] | undefined;
        // A missing or empty list of ids asks for all lessons. Lessons without any noted progress
        // are left out instead of being reported as 0.
        const found = [...states].filter(([id]) => !wanted?.length || wanted.includes(id));
        return {
          contentList: found.map(([contentId, state]) => ({
            contentId,
            courseId: batch.courseId,
            batchId: batch.id,
            userId: call.userId,
            ...state,
          })),
        };
      },
    ],
    [
      'PATCH /api/course/v1/content/state/update',
      'user',
      (call) => {
        const { userId, now, request } = call;
        // An entry without a user counts as the caller's. The check comes before any progress is
        // noted, so a request refused here changes nothing.
        const named = [request, ...((request['assessments'] ?? []) as Json[])].map((each) => each['userId'] ?? userId);
        if (named.some((id) => id !== userId)) throw new Refusal(400, 'UNAUTHORIZED_USER', 'This is another user.');
        const closed = content.batches(call).filter(({ isClosed }) => isClosed);
        // A closed batch is treated like one that the user never joined: its entries fail one by
        // one while the rest of the request goes through.
        const openEnrolment = (batchId: string) =>
          closed.some(({ id }) => id === batchId) ? undefined : enrolments.of(userId, now).get(batchId);
        // Assessments only get an answer; nothing of them is kept.
        const graded = ((request['assessments'] ?? []) as Json[]).map(({ contentId, batchId }) => [
          contentId,
          openEnrolment(batchId) ? 'SUCCESS' : 'FAILED',
        ]);
        const results = ((request['contents'] ?? []) as Json[]).map(({ contentId, batchId, status, progress }) => {
          const enrolment = openEnrolment(batchId);
          if (!enrolment) return [contentId, 'FAILED'];
          // Missing progress counts as 0, which can't lower what was noted before.
          enrolments.note(enrolment, contentId, Number(status), Number(progress ?? 0), now);
          return [contentId, 'SUCCESS'];
        });
        // Later entries win, so a lesson that occurs in both lists shows the result of its
        // progress report.
        return Object.fromEntries([...graded, ...results]);
      },
    ],
    [
      'POST /api/certreg/v1/certs/download',
      'user',
      (call) => {
        const url = String(call.request['pdfUrl']);
        const own = coursesOf(call).flatMap((course) => course['certificates']);
        if (!own.some((proof) => proof.url === url))
          throw new Refusal(400, 'UNAUTHORIZED_USER', 'The user has no such certificate.');
        // The signature covers the full address and a time limit of one day, in milliseconds like
        // `now`.
        const token = signToken({ url, exp: call.now + DAY }, credentials.secretOf('certificate', ''));
        return { signedUrl: `${url}?signature=${token}` };
      },
    ],
    [
      'GET /certificates/:user/:name',
      'open',
      (call) => {
        const { url, now, params } = call;
        const signature = url.searchParams.get('signature') ?? '';
        const { url: signed, exp } = tokenPayload(signature) ?? {};
        // The signed address must equal the requested one without its query, so a signature for
        // one certificate doesn't open another. Without a signature `exp` is undefined, and the
        // comparison with `now` fails.
        const isValid =
          signed === url.origin + url.pathname &&
          exp > now &&
          isSignedWith(signature, credentials.secretOf('certificate', ''));
        const { courseId } = batchOf(params['name'].replace(/\.pdf$/, ''), call);
        const { firstName, lastName } = accounts.get(params['user'])?.profile ?? {};
        if (!isValid) return new Reply(403);
        return new FileReply(
          certificate(`${firstName} ${lastName}`, collections.get(courseId)!.title),
          'application/pdf',
        );
      },
    ],
  ];
}
