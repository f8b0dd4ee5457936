// A class that shares the phone. `addClass` stands alone and imports only types: the roads in e2e/ send its text into the
// page of the built app.
import type { ProfileSource, ProfileType, QuorvelSdk } from '../../sdk';

export interface SampleClass {
  /** User ids by name. */
  pupils: Record<'Asha' | 'Bilal' | 'मीरा' | 'زویا' | 'கவின்' | 'ravi', string>;
  /** Group ids by name. */
  groups: Record<'Sunflowers' | 'Rivers', string>;
}

/**
 * Adds six pupils of class 6 and two groups: Sunflowers (Asha, मीरा) and Rivers (Bilal, زویا, கவின்). All but ravi have
 * answered the five questions of the sample lesson "leaf-quiz". Settles when the answers are in the reports.
 */
export async function addClass(sdk: QuorvelSdk): Promise<SampleClass> {
  const contentId = 'leaf-quiz';
  const questions = [
    { title: 'Which part of a plant is called its "kitchen"?', desc: 'Where a plant makes its food', maxscore: 1 },
    { title: 'What do roots take from the soil?', desc: '', maxscore: 1 },
    { title: 'To sprout, a seed needs two of these', desc: 'Half a mark for each', maxscore: 1 },
    { title: 'Which part becomes the fruit?', desc: 'From flower to fruit', maxscore: 2 },
    { title: 'Which gas do leaves give off by day?', desc: 'Plants and the air', maxscore: 10 },
  ];
  const plays = {
    Asha: { scores: [1, 1, 0.5, 2, 10], seconds: [12, 7, 45, 20, 9], total: 100 },
    मीरा: { scores: [1, 0, 1, 0, 0], seconds: [5, 75, 8, 4, 6], total: 125 },
    Bilal: { scores: [0, 1, 0, 2, 0], seconds: [9, 9, 9, 9, 9], total: 50 },
    زویا: { scores: [1, 1, 1, 2, 10], seconds: [30, 20, 10, 5, 60], total: 7507 },
    கவின்: { scores: [0, 0, 0, 2, 0], seconds: [3, 4, 5, 6, 7], total: 1200 },
    ravi: undefined,
  };
  const members = { Sunflowers: ['Asha', 'मीरा'], Rivers: ['Bilal', 'زویا', 'கவின்'] };
  const studies = { syllabus: ['vasantpur-board'], grade: ['class6'], gradeValue: { class6: 'Class 6' } };

  const pupils: Record<string, string> = {};
  for (const [handle, play] of Object.entries(plays)) {
    const kind = { profileType: 'student' as ProfileType, source: 'local' as ProfileSource };
    const profile = { handle, ...kind, ...studies, board: ['vasantpurstateboard'], medium: ['english'] };
    await sdk.profileService.createProfile(profile, kind.source).forEach(({ uid }) => (pupils[handle] = uid));
    if (!play) continue;
    const save = (eid: string, edata: object) => {
      const about = { actor: { id: pupils[handle], type: 'User' }, object: { id: contentId, type: 'Content' } };
      const event = { eid, ets: Date.now(), context: { pdata: { pid: 'app.contentplayer' } }, ...about, edata };
      return sdk.telemetryService.saveTelemetry(JSON.stringify(event)).forEach(() => 0);
    };
    const answers = questions.map((question, i) => {
      const [score, duration] = [play.scores[i], play.seconds[i]];
      const pass = score === question.maxscore ? 'Yes' : 'No';
      return save('ASSESS', { item: { id: `leaf-${i + 1}`, ...question }, index: i + 1, score, pass, duration });
    });
    await Promise.all([...answers, save('END', { duration: play.total, summary: [{ progress: 100 }] })]);
  }

  const groups: Record<string, string> = {};
  for (const [name, handles] of Object.entries(members)) {
    await sdk.groupService.createGroup({ name, ...studies }).forEach(({ gid }) => (groups[name] = gid));
    const uidList = handles.map((handle) => pupils[handle]);
    await sdk.groupService.addProfilesToGroup({ groupId: groups[name], uidList }).forEach(() => 0);
  }

  // The reports follow the stored events in their order, and a play's time comes last.
  const totals = Object.values(plays).flatMap((play) => play?.total ?? []);
  for (let ended = 0; ended < totals.length;) {
    await sdk.summarizerService
      .getReportsByUser({ uids: Object.values(pupils), contentId })
      .forEach((rows) => (ended = rows.filter((row) => totals.includes(row.totalTimespent)).length));
  }
  return { pupils, groups } as SampleClass;
}
