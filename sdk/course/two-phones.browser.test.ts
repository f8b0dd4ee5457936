/*
 * Runs one signed-in phone against the test platform and checks that lists, progress and waiting
 * updates come out right when a course changes elsewhere. Changes come from three sides: a second
 * `CourseRequests` that bypasses the phone's course service, the organiser's controls under
 * `_test/`, and a line that can be cut or held. A test signs in through `start`, makes such a
 * change, and then compares what the phone answers with the expected share or with the platform's
 * own list. The phone does part of its work in the background, so some checks poll until the
 * result is there.
 */
import { firstValueFrom, throwError } from 'rxjs';
import { beforeEach, expect, inject, onTestFinished, test, vi } from 'vitest';
import type { QuorvelSdk } from '../quorvel-sdk';
import type { QuorvelTelemetry } from '../telemetry/types';
import { download, signIn } from '../testing/situations';
import { startSdk } from '../testing/start-sdk';
import { CourseRequests } from './course-requests';
import { STORYTELLING, watchLine } from './testing';
import type { EnrolledCourse } from './types';

const { courseId, batchId } = STORYTELLING;
/**
 * These are shared by the helpers below, which read them when they are called. `beforeEach` renews
 * the sdk and the line, but only `start` sets `userId`, so no helper that names the user may run
 * before it.
 */
let sdk: QuorvelSdk;
let userId: string;
let line: ReturnType<typeof watchLine>;
/** What the same user does there is only known to the platform. */
let otherPhone: CourseRequests;

/**
 * `userId` has to be set before the list is read, because `courses` takes it from there. Reading
 * the list once lets a test begin with a phone that has already asked for its courses.
 */
async function start(user: string): Promise<void> {
  userId = await signIn(sdk, inject('platformUrl'), user);
  await courses();
}
beforeEach(async () => {
  sdk = await startSdk(inject('platformUrl'));
  // It is of the same class that the phone uses, so a spy on `CourseRequests.prototype` catches
  // this object's calls too. Tests that need the platform's real list therefore fetch it before
  // they set up the spy, or restore the spy first.
  otherPhone = new CourseRequests(sdk.sdkConfig.courseServiceConfig, sdk.apiService);
  line = watchLine();
});

/**
 * With `true` the platform is asked for its list. Without it the call must also work on a cut
 * line, which several tests rely on to see what the phone has worked out by itself.
 */
const courses = (returnFreshCourses = false) =>
  firstValueFrom(sdk.courseService.getEnrolledCourses({ userId, returnFreshCourses }));
/**
 * Looks for the batch and not the course, since a user can be in several batches of one course.
 * Gives undefined once the user is out of this batch.
 */
const course = async () => (await courses()).find((each) => each.batchId === batchId);
const finish = (contentId: string) =>
  firstValueFrom(sdk.courseService.updateContentState({ userId, courseId, batchId, contentId, status: 2 }));
const leave = () => firstValueFrom(sdk.courseService.unenrollCourse({ userId, courseId, batchId }));

/** What the people who run the course do. */
const organiser = (control: string, settings: object) =>
  fetch(`${inject('platformUrl')}/_test/${control}`, { method: 'POST', body: JSON.stringify(settings) });
const publish = (id: string, pkgVersion: number) =>
  organiser('versions', { device: sdk.deviceInfo.getDeviceID(), id, pkgVersion });
/** Until the test ends. What the phone has of that version goes, too: the next test starts on the same disk. */
async function publishFor(id: string): Promise<void> {
  // Registered before version 2 is published, so that it is undone even if the publishing or the
  // rest of the test fails. Version 1 is put back before the stored content is deleted.
  onTestFinished(async () => {
    await publish(id, 1);
    await firstValueFrom(
      sdk.contentService.deleteContent({ contentDeleteList: [{ contentId: id, isChildContent: false }] }),
    );
  });
  await publish(id, 2);
}
/**
 * Without `to` the user is only taken out, with an empty `from` she is only put in, and with the
 * same batch twice she leaves it and begins there anew.
 */
const move = (from: string, to?: string) => organiser('enrolments', { userId, from, to });

/**
 * Gives the ids of the contents with status 2, in the order of the answer. With the last argument
 * set, the states are refreshed from the platform first; without it they can come from the phone
 * alone.
 */
async function done(batch = batchId, returnRefreshedContentStates = false): Promise<string[]> {
  const request = { userId, batchId: batch, courseIds: [courseId], returnRefreshedContentStates };
  const { contentList } = (await firstValueFrom(sdk.courseService.getContentState(request)))!;
  return contentList.filter(({ status }) => status === 2).map(({ contentId }) => contentId);
}

test('a course that was begun on another phone ends on this one, also without a connection', async () => {
  await start('meera.joshi');
  await otherPhone.updateContentStates(userId, [{ userId, courseId, batchId, contentId: 'grandmother', status: 2 }]);
  expect(await done(batchId, true)).toHaveLength(3);
  expect(await course()).toMatchObject({ progress: 3, completionPercentage: 75 });
  line.isCut = true;
  // This lesson was already done on the other phone, so doing it again must add nothing: three of
  // four lessons become four with the quiz, not five.
  await finish('grandmother');
  await finish('story-check');
  expect(await course()).toMatchObject({ progress: 4, completionPercentage: 100 });
});

test('a course that was left on another phone can be left here, but not one that the platform keeps', async () => {
  await start('meera.joshi');
  const fault = { path: '/api/course/v1/unenrol', device: sdk.deviceInfo.getDeviceID(), status: 500, body: {} };
  await fetch(`${inject('platformUrl')}/_test/faults`, { method: 'POST', body: JSON.stringify(fault) });
  // A server error doesn't tell that the user is out, so the course has to stay in the list.
  // Below, the platform has already let her go, and then leaving counts as done.
  await expect(leave()).rejects.toMatchObject({ code: 'HTTP_SERVER_ERROR' });
  expect(await course()).toBeDefined();

  await otherPhone.unenrol({ userId, courseId, batchId });
  expect(await leave()).toBe(true);
  expect(await course()).toBeUndefined();
});

test('a list that was asked for before the user left a course does not bring it back', async () => {
  await start('meera.joshi');
  const before = await otherPhone.listEnrolments(userId);
  let arrive!: () => void;
  // The promise is settled by hand: `arrive` hands over the list that still holds the course. The
  // executor runs at once, so `arrive` is set before anyone calls it.
  const late = new Promise<typeof before>((resolve) => (arrive = () => resolve(before)));
  const reading = vi.spyOn(CourseRequests.prototype, 'listEnrolments').mockReturnValueOnce(late);
  const list = courses(true);
  // The request must be under way before the user leaves. Otherwise the list could be asked for
  // afterwards, and the test would no longer show what a late answer does.
  await expect.poll(() => reading).toHaveBeenCalled();
  await leave();
  arrive();
  // The elements are awaited in order, so the late list is complete before the stored one is read.
  // Both must hold the other batch and nothing else.
  expect([await list, await courses()]).toEqual([[expect.objectContaining({ batchId: 'phone-past' })], await list]);
});

test('a course that was left stays away while the list of a busy platform still shows it, and can be joined again', async () => {
  await start('meera.joshi');
  const late = await otherPhone.listEnrolments(userId);
  // Unlike a single mocked answer, this one is given at each call until `mockRestore`, like a
  // platform whose list lags behind.
  const lists = vi.spyOn(CourseRequests.prototype, 'listEnrolments').mockResolvedValue(late);
  await leave();
  await courses(true);
  expect(await course()).toBeUndefined();
  await firstValueFrom(sdk.courseService.enrollCourse({ userId, courseId, batchId }));
  expect(await course()).toBeDefined();
  await leave();

  // Joined on the other phone meanwhile.
  await otherPhone.enrol({ userId, courseId, batchId });
  // From here the real list counts. It shows a new enrolment, so having left the earlier one must
  // not hide the course for good.
  lists.mockRestore();
  await courses(true);
  expect(await course()).toBeDefined();
});

test('a new batch begins at nothing, and keeps what is done in it beside the ended one', async () => {
  await start('kavita.rao');
  const ended = ['why-stories', 'story-voice'];
  // As a platform answers that names no batch in its states.
  const contentList = ended.map((contentId) => ({ contentId, status: 2 }));
  // Only the next reading gets this answer. States without a batch must be filed under the batch
  // that was asked for, or they would turn up in the new one as well.
  vi.spyOn(CourseRequests.prototype, 'readContentStates').mockResolvedValueOnce({ result: { contentList } });
  expect(await done('storytelling-past', true)).toEqual(ended);
  await otherPhone.enrol({ userId, courseId, batchId });
  expect(await done(batchId, true)).toEqual([]);
  await finish('grandmother');
  // Only the new lesson may have been sent: nothing done in the ended batch is carried over into
  // the running one.
  expect(line.states()).toEqual(['grandmother 2']);
  line.isCut = true;
  expect([await done(), await done('storytelling-past')]).toEqual([['grandmother'], ended]);
});

test('on a line that takes requests and says nothing, the courses and their progress are there at once', async () => {
  await start('meera.joshi');
  await done(batchId, true);
  let release!: () => void;
  line.held = new Promise((resolve) => (release = resolve));
  // Not awaited here, since its update is held back until `release`. Meanwhile the two lessons
  // done before and this one must already show as three.
  const sending = finish('grandmother');
  await expect.poll(course).toMatchObject({ progress: 3 });
  const known = await firstValueFrom(sdk.courseService.getKnownContentState({ userId, courseId, batchId }));
  expect(known.contentList.map(({ contentId }) => contentId)).toContain('grandmother');
  release();
  await sending;
});

/**
 * One short text for each batch, such as `field-trip-now 40`, so that lists from the phone and
 * from the platform can be compared directly.
 */
const percents = (list: EnrolledCourse[]) => list.map((each) => `${each.batchId} ${each.completionPercentage}`);
/**
 * The platform's own count, untouched by what the phone has stored or still has waiting.
 */
const onPlatform = async () => percents((await otherPhone.listEnrolments(userId)).result.courses);

test('a lesson that the organiser takes out of a course counts no longer, here as on the platform', async () => {
  await start('deepa.menon');
  const trip = { userId, courseId: 'field-trip', batchId: 'field-trip-now' };
  await download(sdk, trip.courseId);
  expect(percents(await courses())).toContain('field-trip-now 40');

  // Without one of the two lessons that she has done.
  await publishFor(trip.courseId);
  // Two of five lessons were 40 percent. With a done one removed, one of four is left.
  expect(percents(await courses(true))).toEqual(await onPlatform());
  line.isCut = true;
  await firstValueFrom(sdk.courseService.updateContentState({ ...trip, contentId: 'water-exam', status: 2 }));
  // Two of the four remaining lessons. Counted by the old outline, it would be three of five, 60
  // percent.
  expect(percents(await courses())).toContain('field-trip-now 50');
  line.isCut = false;
  await download(sdk, trip.courseId);
  expect(percents(await courses())).toContain('field-trip-now 50');
});

test('nobody has completed a course in which the phone shows an open lesson, and its new outline comes with the line', async () => {
  await start('suresh.pillai');
  const water = { userId, courseId: 'water-lessons', batchId: 'water-lessons-now' };
  const learn = (contentId: string) =>
    firstValueFrom(sdk.courseService.updateContentState({ ...water, contentId, status: 2 }));
  await firstValueFrom(sdk.courseService.enrollCourse(water));
  await download(sdk, water.courseId);
  await learn('water-exam');
  // One of three lessons; the share is rounded down, as 66 for two of three shows below.
  expect(percents(await courses())).toEqual(['water-lessons-now 33']);

  // Without the lesson that she does next. The line goes before the phone has the new outline.
  await publishFor(water.courseId);
  const order = vi.spyOn(sdk.contentService, 'importContent');
  // Only the first order fails. `OutlineRenewal` notes a version as ordered after the import has
  // gone through, so the next fresh list can order it again.
  order.mockReturnValueOnce(throwError(() => new Error('cut')));
  await courses(true);
  // Waits until the failing order has been used up, so that the order after the line is back goes
  // through to the real service.
  await expect.poll(() => order).toHaveBeenCalled();
  line.isCut = true;
  await learn('well-depth');
  // Two of the three lessons that the phone still shows. Setting both done lessons against the two
  // of the new outline would wrongly give 100.
  expect(percents(await courses())).toEqual(['water-lessons-now 66']);

  line.isCut = false;
  await courses(true);
  const stored = async () => await firstValueFrom(sdk.contentService.getContentDetails({ contentId: water.courseId }));
  await expect.poll(async () => (await stored()).contentData.pkgVersion).toBe(2);
  // The lesson done last is no longer part of the course, so one of two counts.
  expect([percents(await courses()), await onPlatform()]).toEqual([['water-lessons-now 50'], ['water-lessons-now 50']]);
});

test('a lesson that was withdrawn keeps nobody from completing the course, unless she can still play it', async () => {
  await start('deepa.menon');
  const trip = { userId, courseId: 'field-trip', batchId: 'field-trip-now' };
  await download(sdk, trip.courseId);
  const contentId = 'why-stories';
  const content = { identifier: contentId, status: 'Retired' };
  const path = `/api/content/v1/read/${contentId}`;
  await organiser('faults', { path, device: sdk.deviceInfo.getDeviceID(), status: 200, body: { result: { content } } });
  const read = () => firstValueFrom(sdk.contentService.getContentDetails({ contentId }));
  await read();
  const stored = "SELECT server_data ->> 'status' AS status FROM content WHERE identifier = 'why-stories'";
  // The new status may be stored after `read` has answered, so the database is polled for it.
  await expect.poll(() => sdk.dbService.execute(stored)).toEqual([{ status: 'Retired' }]);
  // The withdrawn lesson is still on the phone and can be played, so it stays in the count: two of
  // five.
  expect(percents(await courses())).toContain('field-trip-now 40');

  await firstValueFrom(sdk.contentService.deleteContent({ contentDeleteList: [{ contentId, isChildContent: true }] }));
  expect((await read()).contentData.status).toBe('Retired');
  // Once its content is deleted it can't be played any more, and two of four remain. When it is
  // done after all, it counts on both sides again: three of five.
  expect(percents(await courses())).toContain('field-trip-now 50');
  // On another phone, or before.
  await firstValueFrom(sdk.courseService.updateContentState({ ...trip, contentId, status: 2 }));
  expect(percents(await courses())).toContain('field-trip-now 60');
});

test('who was taken out of a batch and put into it again begins anew, in the list too', async () => {
  await start('meera.joshi');
  expect(await done(batchId, true)).toHaveLength(2);
  // The same batch, but a new enrolment: the two lessons that the phone has just stored belong to
  // the old one and must go.
  await move(batchId, batchId);
  expect((await courses(true)).find((each) => each.batchId === batchId)).toMatchObject({ progress: 0 });
});

test('who is in the same batch as before keeps her lessons, though an update of the platform writes dates otherwise', async () => {
  await start('meera.joshi');
  expect(await done(batchId, true)).toHaveLength(2);
  const { result } = await otherPhone.listEnrolments(userId);
  // The date names the same moment in other signs, so comparing the texts would take it for a new
  // enrolment and drop the lessons. `contentStatus` is left out so that the list itself can't
  // supply them.
  const courseList = result.courses.map(({ contentStatus: _, enrolledDate, ...each }) => {
    return { ...each, enrolledDate: enrolledDate!.replace('T', ' ').replace('Z', '+0000') };
  });
  vi.spyOn(CourseRequests.prototype, 'listEnrolments').mockResolvedValueOnce({ result: { courses: courseList } });
  await courses(true);
  line.isCut = true;
  expect(await done()).toHaveLength(2);
});

test('what waits for a batch that the organiser has taken the user out of counts in her new one', async () => {
  await start('deepa.menon');
  const trip = { userId, courseId: 'field-trip', status: 2 };
  const learn = (contentId: string, batch = 'field-trip-now') =>
    firstValueFrom(sdk.courseService.updateContentState({ ...trip, batchId: batch, contentId }));
  const doneInTrip = async () =>
    (await courses()).filter((each) => each.courseId === 'field-trip').map((each) => [each.batchId, each.progress]);
  line.isCut = true;
  await learn('why-stories');
  line.isCut = false;
  await move('field-trip-now', 'field-trip-endless');
  // Still names the batch that she has been taken out of. Both this lesson and the waiting one
  // must land in the new batch: two of five, 40 percent.
  await learn('water-exam');
  await expect.poll(doneInTrip).toEqual([['field-trip-endless', 2]]);
  await expect.poll(onPlatform).toContain('field-trip-endless 40');

  // Out of the course altogether, until she joins again.
  await move('field-trip-endless');
  await learn('measuring', 'field-trip-endless');
  await expect.poll(doneInTrip).toEqual([]);
  // With no batch to go to, the lesson is kept and not dropped. After she joins, it alone counts
  // there: one of five.
  expect(await firstValueFrom(sdk.courseService.hasWaitingStates(trip))).toBe(true);
  await firstValueFrom(sdk.courseService.enrollCourse({ ...trip, batchId: 'field-trip-now' }));
  await expect.poll(onPlatform).toContain('field-trip-now 20');
  expect(await doneInTrip()).toEqual([['field-trip-now', 1]]);
});

test('who is moved to another batch takes nothing of her classmate along', async () => {
  const answerOffline = async () => {
    await start('deepa.menon');
    line.isCut = true;
    const courseContext = { userId, courseId: 'field-trip', batchId: 'field-trip-now', batchStatus: 1 };
    // The user's id makes the two events differ. The store skips an event whose text it already
    // holds, whoever gave it, so the second user's answer would otherwise be lost.
    const context = { cdata: [{ type: 'AttemptId', id: userId }] };
    const event = { ets: 1, object: { id: 'water-exam' }, context } as QuorvelTelemetry.Telemetry;
    sdk.courseService.captureAssessmentEvent({ event, courseContext });
    await firstValueFrom(sdk.courseService.syncAssessmentEvents());
    await firstValueFrom(
      sdk.courseService.updateContentState({ ...courseContext, contentId: 'why-stories', status: 2 }),
    );
    line.isCut = false;
  };
  await answerOffline();
  // The test needs `signIn` to give another id the second time, though the sample name is the
  // same.
  const classmate = userId;
  await answerOffline();
  await move('field-trip-now', 'field-trip-endless');
  await courses(true);
  await expect.poll(onPlatform).toContain('field-trip-endless 20');
  const answers = () => sdk.dbService.read({ table: 'course_assessment', columns: ['user_id', 'batch_id'] });
  // The moved user's answers have been taken and deleted. The classmate's row keeps its user and
  // its old batch, since only the signed-in user's answers are moved and sent.
  await expect.poll(answers).toEqual([{ user_id: classmate, batch_id: 'field-trip-now' }]);
  const [{ value }] = await sdk.dbService.read<{ value: string }>({ table: 'no_sql', selection: "key LIKE 'update%'" });
  expect(JSON.parse(value)).toMatchObject({ userId: classmate, batchId: 'field-trip-now' });
});

// The changes are functions because the table is built before any test runs, when `sdk` and
// `userId` are not set yet.
test.each([
  ['is moved to the next one', () => move(batchId, 'storytelling-next')],
  [
    'joins the next one',
    () => firstValueFrom(sdk.courseService.enrollCourse({ userId, courseId, batchId: 'storytelling-next' })),
  ],
])('what an ended batch refuses is not done there, and counts when its learner %s', async (_, change) => {
  await start('meera.joshi');
  const device = sdk.deviceInfo.getDeviceID();
  onTestFinished(async () => void (await organiser('batches', { device })));
  await organiser('batches', { device, id: batchId, end: -1, isClosed: true });
  // The phone doesn't know it yet.
  const event = { ets: 1, object: { id: 'story-check' }, context: {} } as QuorvelTelemetry.Telemetry;
  // The context still calls the batch a running one, so the answer is stored and can wait. For a
  // completed batch, `submit` would offer it once and keep nothing.
  const courseContext = { userId, courseId, batchId, batchStatus: 1 };
  sdk.courseService.captureAssessmentEvent({ event, courseContext });
  await firstValueFrom(sdk.courseService.syncAssessmentEvents());
  await courses(true);
  await finish('grandmother');
  // Still two of four: the refused lesson isn't counted in the ended batch, but it keeps waiting.
  // In the next batch it is the first of four, 25 percent.
  await expect.poll(async () => percents(await courses())).toContain('storytelling-now 50');
  expect(await firstValueFrom(sdk.courseService.hasWaitingStates({ userId, courseId }))).toBe(true);
  await change();
  await courses(true);
  await expect.poll(onPlatform).toContain('storytelling-next 25');
  expect(percents(await courses())).toContain('storytelling-next 25');
  await expect.poll(() => firstValueFrom(sdk.courseService.sendUnsent(userId))).toEqual([]);
  expect(line.assessments().at(-1)).toMatchObject({ contentId: 'story-check', batchId: 'storytelling-next' });
});

test('of the batches of a course, what waits goes to the running one, and takes back nothing that was done there', async () => {
  await start('deepa.menon');
  const trip = { userId, courseId: 'field-trip' };
  const learn = (batch: string, contentId: string, status: number) =>
    firstValueFrom(sdk.courseService.updateContentState({ ...trip, batchId: batch, contentId, status }));
  await move('', 'field-trip-next');
  await move('', 'field-trip-endless');
  await courses(true);
  await learn('field-trip-endless', 'water-exam', 2);
  line.isCut = true;
  // A mere start of a lesson that is already done in the other batch. Sending it there later would
  // turn a finished lesson back into a begun one.
  await learn('field-trip-now', 'water-exam', 1);
  await learn('field-trip-now', 'why-stories', 2);
  line.isCut = false;
  await move('field-trip-now');
  // Forgets the updates so far, so that only what is sent after the move is looked at.
  line.patches = [];
  await courses(true);
  await expect.poll(onPlatform).toEqual(expect.arrayContaining(['field-trip-next 0', 'field-trip-endless 40']));
  const sent = line.patches
    .flatMap(({ contents = [] }) => contents)
    .filter((each) => each.batchId !== 'field-trip-now');
  // The match also checks the length, so the started lesson must not have been sent to another
  // batch. Updates that still name the old batch are filtered out above.
  expect(sent).toMatchObject([{ batchId: 'field-trip-endless', contentId: 'why-stories', status: 2 }]);
});

test('a course that was joined here stays until a list has shown it, or the platform says otherwise', async () => {
  await start('meera.joshi');
  const late = await otherPhone.listEnrolments(userId);
  const lists = vi.spyOn(CourseRequests.prototype, 'listEnrolments').mockResolvedValue(late);
  const join = (course: string) =>
    firstValueFrom(sdk.courseService.enrollCourse({ userId, courseId: course, batchId: `${course}-now` }));
  const joined = async () =>
    (await courses(true)).map((each) => each.courseId).filter((id) => /quick|outdoor/.test(id));
  // Both are joined at the same time, so neither may overwrite the note of the other.
  await Promise.all([join('quick-checks'), join('outdoor-class')]);
  expect((await joined()).sort()).toEqual(['outdoor-class', 'quick-checks']);

  await move('outdoor-class-now');
  const place = { userId, batchId: 'outdoor-class-now', courseIds: ['outdoor-class'] };
  // The list is still the old one and can't tell that she is out. Asking the platform for her
  // states in that batch is what removes the course.
  await firstValueFrom(sdk.courseService.getContentState(place));
  expect(await joined()).toEqual(['quick-checks']);
  lists.mockRestore();
  expect(await joined()).toEqual(['quick-checks']);
  // The real list has shown this course once, so its absence from the next one now means that she
  // is out.
  await move('quick-checks-now');
  expect(await joined()).toEqual([]);
});
