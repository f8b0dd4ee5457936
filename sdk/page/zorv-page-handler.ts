/*
 * Joins the server's page for a printed code with the contents the device has for it. When the
 * server fails, the device is still asked, and 'NO_DATA' follows only if it has nothing either.
 * Contents the server did not list go into the first section, together with the collections that
 * hold them.
 */
import type { ContentData } from '../content/types';
import { ArrayUtil } from '../util/array-util';
import { logFailure } from '../util/log-failure';
import type { DefaultPageHandler } from './default-page-handler';
import type { PageAssemble, PageAssembleCriteria, PageSection } from './types';

/** What the device knows of printed codes. */
export interface CodesOnDevice {
  findContents(zorvcode: string): Promise<ContentData[]>;
  /** The collections that hold any of these contents; `childNodes` names those contents alone. */
  findCollections(identifiers: string[]): Promise<ContentData[]>;
}

/**
 * Takes the place of the server's section when the request failed. It is one shared object, so
 * `addContents` spreads it into a new one and leaves it unchanged.
 */
const NO_SECTION: PageSection = {
  display: '',
  count: 0,
  index: 0,
  sectionDataType: '',
  resmsgId: '',
  searchQuery: '',
  name: '',
  id: '',
  apiId: '',
  group: 0,
};

/** What a printed code stands for: as the server knows it, and as the device does, also without a connection. */
export class ZorvPageHandler {
  constructor(
    private readonly pages: DefaultPageHandler,
    private readonly device: CodesOnDevice,
  ) {}

  async handle(criteria: PageAssembleCriteria): Promise<PageAssemble> {
    const page = await this.pages.handle(criteria).catch((error) => {
      logFailure('Only what this device has of the code is listed', error, 'warn');
      return undefined;
    });
    const code = criteria.filters?.['zorvcodes'];
    // Without a code the device is not asked, and the outcome rests with the server's page or its
    // failure.
    const contents = code ? await this.device.findContents(String(code)) : [];
    if (contents.length) return this.addContents(page ?? { name: '', id: '', sections: [NO_SECTION] }, contents);
    if (!page) throw new Error('NO_DATA');
    return page;
  }

  private async addContents(page: PageAssemble, onDevice: ContentData[]): Promise<PageAssemble> {
    const [section, ...others] = page.sections;
    if (!section) return page;
    const contents = section.contents ?? [];
    const known = new Set(contents.map(({ identifier }) => identifier));
    // With ['science6-1'] from the server and ['Kitchen', 'science6-1'] on the device, this leaves
    // ['Kitchen'], which then goes before the server's contents.
    const added = onDevice.filter(({ identifier }) => !known.has(identifier));
    if (!added.length) return page;

    const holding = await this.device.findCollections(added.map(({ identifier }) => identifier));
    const collections = merge(section.collections ?? [], holding);
    return { ...page, sections: [{ ...section, contents: [...added, ...contents], collections }, ...others] };
  }
}

/** Collections that both lists name hold the contents of both. */
function merge(collections: ContentData[], others: ContentData[]): ContentData[] {
  // Collections of the first list keep their place, as setting a known key of a `Map` does not
  // move it.
  const merged = new Map(collections.map((collection) => [collection.identifier, collection]));
  for (const other of others) {
    const known = merged.get(other.identifier);
    const childNodes = ArrayUtil.deDupe([...(known?.childNodes ?? []), ...(other.childNodes ?? [])]);
    // For a collection in both lists the first one's record stays and the child nodes are joined:
    // ['science6-1'] and ['Kitchen'] give ['science6-1', 'Kitchen'].
    merged.set(other.identifier, { ...(known ?? other), childNodes });
  }
  return [...merged.values()];
}
