/*
 * Gives the system settings as one table from setting name to value, built anew for each call
 * because the help addresses depend on where the server runs. The organisation ids come from the
 * constants that also build the organisations, so the two can't drift apart. The page
 * `VasantpurCourse` and the section `state-courses` are plain text here and must match the names
 * in sections.ts. The translations of the coming-soon message are JSON text already, so they are
 * encoded twice once their table is turned into text.
 */
import type { Json } from '../http';
import { COURSE_FRAMEWORK } from './frameworks';
import { CUSTODIAN, STATE_TENANT } from './organisations';

/**
 * In milliseconds, 3,600,000 of them, unlike `DAY` in messages.ts, which counts seconds.
 */
const HOUR = 60 * 60 * 1000;

/** The system settings. Where `value` is a table, clients expect its JSON text. `origin`: the address of this server. */
export const settings = (origin: string): Record<string, { value: string | Json; translations?: Json }> => ({
  custodianOrgId: { value: CUSTODIAN },
  courseFrameworkId: { value: COURSE_FRAMEWORK },
  errorLogSyncSettings: { value: { frequency: HOUR, bandwidth: 20 } },
  tenantCoursePage: { value: [{ channelId: STATE_TENANT, page: 'VasantpurCourse' }] },
  ssoCourseSection: { value: 'state-courses' },
  hotCodePush: { value: { deploymentKey: 'sample-deployment' } },
  faqURL: { value: `${origin}/help` },
  consumptionFaqs: { value: `${origin}/help/index.html` },
  contentComingSoonMsg: {
    value: [
      {
        rootOrgId: STATE_TENANT,
        value: 'Our teachers are preparing this lesson. Please look again next month.',
        translations: JSON.stringify({
          hi: 'हमारे शिक्षक यह पाठ तैयार कर रहे हैं। कृपया अगले महीने फिर देखें।',
          ur: 'ہمارے اساتذہ یہ سبق تیار کر رہے ہیں۔ براہ کرم اگلے مہینے دوبارہ دیکھیں۔',
        }),
      },
    ],
  },
});
