/*
 * Answers the two page requests of the app by running content searches and wrapping their results
 * in section records. A named page runs one search per section, while the page of a code runs a
 * search for the linked items and then one for the textbooks around them. Both hand the call on to
 * the search and keep no state of their own between requests.
 */
import { randomUUID } from 'node:crypto';
import { SAMPLE_CODES } from '../data/codes';
import { PAGES, sectionOf, type Section } from '../data/sections';
import { Refusal, type Call, type Json, type Route } from '../http';
import type { Content } from './content';

const SECTION_SIZE = 12;

/** Puts the sections of a page together, each the result of a search. */
export class Pages {
  constructor(private readonly content: Content) {}

  assemble(request: Json, call: Call): Json {
    const { name, filters } = request;
    const ids = PAGES[name];
    if (!ids) throw new Refusal(404, 'RESOURCE_NOT_FOUND', `There is no page "${name}".`);
    // Keyed by section id. With page ids a and b and a request that describes b, the set gives b,
    // then a; an id that sectionOf does not know drops out.
    const own = (request['sections'] ?? {}) as Record<string, Json>;
    // A section that the request describes comes first, also where the page has none of that name.
    const sections = [...new Set([...Object.keys(own), ...ids])].flatMap((id) => sectionOf(id) ?? []);
    // The later spread wins: a filter set by the section gives way to the page-wide one of the
    // request, and that to the one the request gives for this section.
    return {
      id: name,
      name,
      sections: sections.map((section, i) =>
        this.section(section, { ...section.filters, ...filters, ...own[section.id]?.['filters'] }, i, call),
      ),
    };
  }

  private section({ id, name, order }: Section, filters: Json, index: number, call: Call): Json {
    // The same object is searched with and then echoed as text in searchQuery, so the two can not
    // drift apart.
    const request = { searchType: 'search', mode: 'soft', filters, sort_by: order, limit: SECTION_SIZE, offset: 0 };
    const { content, count } = this.content.search(request, call);
    return {
      id,
      name: name.en,
      display: JSON.stringify({ name }),
      index: index + 1,
      group: 1,
      count,
      sectionDataType: 'content',
      apiId: 'api.content.search',
      resmsgId: randomUUID(),
      searchQuery: JSON.stringify({ request }),
      contents: content,
    };
  }

  /** What is linked to a code printed in a book: the items themselves, and the textbooks that hold them. */
  codePage({ name, filters }: Json, call: Call): Json {
    const { zorvcodes, contentType } = (filters ?? {}) as Json;
    const { content: contents } = this.content.search({ filters: { zorvcodes: zorvcodes ?? '-', contentType } }, call);
    // A sample code without content still gets a section, with count 0; any other code without
    // results gets an empty page.
    if (!contents.length && !SAMPLE_CODES.some(({ code }) => code === zorvcodes))
      return { id: name, name, sections: [] };
    const { content: books } = this.content.search({ filters: { contentType: ['TextBook'] } }, call);
    // A textbook counts as soon as one found item is among its childNodes.
    const collections = books.filter((book) =>
      contents.some((item) => book['childNodes'].includes(item['identifier'])),
    );
    const title = { en: 'Linked to this code', hi: 'इस कोड से जुड़ा', ur: 'اس کوڈ سے جڑا ہوا' };
    const section = {
      ...{ id: 'code', name: title.en, display: JSON.stringify(title), index: 1, group: 1, sectionDataType: 'content' },
      ...{
        count: contents.length,
        apiId: 'api.content.search',
        resmsgId: randomUUID(),
        searchQuery: '',
        contents,
        collections,
      },
    };
    return { id: name, name, sections: [section] };
  }
}

export const pageRoutes = (pages: Pages): Route[] => [
  ['POST /api/data/v1/page/assemble', 'api', (call) => ({ response: pages.assemble(call.request, call) })],
  ['POST /api/data/v1/zorv/assemble', 'api', (call) => ({ response: pages.codePage(call.request, call) })],
];
