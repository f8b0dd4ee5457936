/*
 * Reduces a finished reply to the members that a platform has to send. It first refuses the
 * settings and forms in NOT_SET_UP, then takes the names listed for the call in OPTIONAL and
 * rebuilds the body without them. The lists build on one another: a name added to CONTENT also
 * vanishes from searches, pages and enrollments.
 */
import { Refusal, Reply, type Call, type Json } from './http';

const CONTENT = `
  appIcon description resourceType keywords objectType visibility framework language channel createdFor organisation
  orgDetails owner createdBy creator author license licenseDetails copyright copyrightYear audience compatibilityLevel
  versionKey createdOn lastUpdatedOn lastPublishedOn me_totalRatingsCount me_averageRating os attributions origin originData
  contentDisposition contentEncoding totalQuestions leafNodesCount variants assetsMap content.status contents.status
  children.status children.relation #pkgVersion #size`;
const SEARCH = `${CONTENT} params #count filterCriteria request`;
const PAGE = `${SEARCH} display group sectionDataType apiId resmsgId #sections.index`;
/**
 * The enrollment list takes batchId out of this text with replace, which hits the first
 * occurrence, so no longer name that contains it may stand before it.
 */
const BATCH = `
  identifier batchId description enrollmentType createdDate createdBy creatorDetails createdFor hashTagId #content.status
  #response.status #batch.status`;

/**
 * What a platform needn't send, by the call. A name counts wherever it stands in the answer, or only right below the member
 * that is written before it. One with a "#" is sent, but as a text in place of a number.
 */
const OPTIONAL: Record<string, string> = {
  'GET /api/data/v1/system/settings/get/:id': 'id field translations',
  'POST /api/data/v1/form/read': 'form.type subtype form.action data.action rootOrgId templateName translations',
  'GET /api/channel/v1/read/:id': 'channel.name code description slug status translations objectType',
  'GET /api/framework/v1/read/:id': 'framework.code description translations objectType status #index',
  'POST /api/org/v1/search': 'id identifier rootOrgId channel isRootOrg status count',
  'POST /api/data/v1/location/search': 'count parentId',
  'GET /api/v3/device/profile/:did': 'ipLocation',
  'GET /api/content/v1/read/:id': CONTENT,
  'GET /api/course/v1/hierarchy/:id': CONTENT,
  'POST /api/content/v1/search': SEARCH,
  'POST /api/data/v1/page/assemble': PAGE,
  'POST /api/data/v1/zorv/assemble': PAGE,
  'POST /quorvel/api/v1/vesk/request/middleware': PAGE,
  'POST /quorvel/api/v1/vesk/search/middleware': SEARCH,
  'GET /quorvel/api/v1/vesk/kelmira/userIsAllowed/:id': 'organisationId validationMessage',
  'GET /api/user/v2/read/:id': `
    userId identifier lastName avatar roles channel emailVerified phoneVerified topics status rootOrgId rootOrgName orgName
    orgjoindate locations rootOrg.id isRootOrg slug parentId tncAcceptedVersion`,
  'GET /api/user/v1/feed/:id': 'priority status',
  'GET /api/course/v1/batch/read/:id': BATCH,
  'POST /api/course/v1/batch/list': `${BATCH} count`,
  'GET /api/course/v1/user/enrollment/list/:id': `
    ${CONTENT} ${BATCH.replace('batchId', '')} contentId courseLogoUrl dateTime active lastReadContentId lastReadContentStatus
    #courses.status #progress #completionPercentage`,
  'POST /api/course/v1/content/state/read': 'courseId batchId userId lastAccessTime progress #status',
};

/** Settings and forms that an operator needn't set up. */
const NOT_SET_UP = [
  ...['errorLogSyncSettings', 'tenantCoursePage', 'ssoCourseSection', 'hotCodePush', 'contentComingSoonMsg'],
  ...['faqURL', 'consumptionFaqs', 'app/install/upgrade', 'config/location/get', 'config/webview_version/get'],
  ...['contentfeedback/en/get', 'user/externalIdVerification/onboarding'],
];

/** The reply of a platform that sends what it must: nothing that is optional, and nothing that is empty. */
export function bare(pattern: string, { params, request }: Call, reply: Reply): Reply {
  // A form is known by its three parts: type "config", subType "location" and action "get" make
  // "config/location/get", as NOT_SET_UP spells it.
  const asked = params['id'] ?? `${request['type']}/${request['subType']}/${request['action']}`;
  if (NOT_SET_UP.includes(asked)) throw new Refusal(404, 'RESOURCE_NOT_FOUND', `There is no "${asked}".`);
  const { status, body, headers } = reply;
  if (typeof body === 'string' || Buffer.isBuffer(body)) return reply;

  // A call that isn't listed gets an empty set and loses nothing but its empty members.
  const names = new Set(OPTIONAL[pattern]?.split(/\s+/));
  // Builds new objects and lists, so the body of the given reply stays as it was. The parent is
  // the name of the member that holds the value.
  const strip = (value: unknown, parent = ''): unknown => {
    // Elements inherit the name of their list, so "content.status" also hits the status of objects
    // in a content list. An element stays even when only {} is left of it.
    if (Array.isArray(value)) return value.map((each) => strip(each, parent));
    if (!value || typeof value !== 'object') return value;
    const members = Object.entries(value).flatMap(([name, member]) => {
      // With "content.status", a status right below content matches, but not one below params.
      const isNamed = (mark = '') => names.has(mark + name) || names.has(`${mark}${parent}.${name}`);
      // With "#pkgVersion", the number 2 is sent as "2".
      const left = isNamed('#') && typeof member === 'number' ? String(member) : strip(member, name);
      // Emptiness is judged after stripping, so an object that has lost all its members goes too.
      return isNamed() || isEmpty(left) ? [] : [[name, left]];
    });
    return Object.fromEntries(members);
  };
  // Without a result, it would be no answer.
  return new Reply(status, { ...('result' in body && { result: {} }), ...(strip(body) as Json) }, headers);
}

/**
 * The keys of a list are its indexes: [] is empty, [{}] isn't. The values 0 and false are kept.
 */
const isEmpty = (value: unknown) =>
  value === null || value === undefined || value === '' || (typeof value === 'object' && !Object.keys(value).length);
