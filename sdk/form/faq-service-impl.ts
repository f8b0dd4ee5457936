/*
 * Delivers the help document of one language through the cache, which is given two sources: a file
 * shipped with the app and a web folder. Both use the same file name, built from the language.
 * What the web folder sends may be an object or text; text is parsed where possible and otherwise
 * passed on for `isEmpty` to judge.
 */
import { firstValueFrom, type Observable } from 'rxjs';
import { type ApiService, HttpRequestType, Request } from '../api/types';
import type { SdkConfig } from '../config';
import type { FileService } from '../file/types';
import type { CachedItemStore } from '../store/types';
import { FilePathUtil } from '../util/paths';
import type { FaqDetails, FaqService, GetFaqRequest } from './types';

/**
 * Serves as cache key and as the start of the file name, so a change here also changes which files
 * are looked for.
 */
const FAQ_LOCAL_KEY = 'faq-';

export class FaqServiceImpl implements FaqService {
  constructor(
    private readonly config: SdkConfig['faqServiceConfig'],
    private readonly api: ApiService,
    private readonly files: FileService,
    private readonly cachedItems: CachedItemStore,
  ) {}

  getFaqDetails({ language, faqUrl }: GetFaqRequest): Observable<FaqDetails> {
    const name = `/${FAQ_LOCAL_KEY}${language}.json`;
    return this.cachedItems.watch({
      id: language,
      itemKey: FAQ_LOCAL_KEY,
      // `faqUrl` may be a promise; it is awaited only here, so the shipped file can be answered
      // before the address is known.
      fromServer: async () => this.readFromServer(await faqUrl, name),
      fromFile: async () => {
        const path = FilePathUtil.ASSETS_PATH + this.config.faqConfigDirPath + name;
        return JSON.parse(await this.files.readFileFromAssets(path)) as FaqDetails;
      },
      // A page that isn't the document, say of a network that wants a login, must not take its place.
      isEmpty: ({ faqs }) => !faqs,
    });
  }

  private async readFromServer(host: string, path: string): Promise<FaqDetails> {
    const request = new Request.Builder().withType(HttpRequestType.GET).withHost(host).withPath(path).build();
    const { body } = await firstValueFrom(this.api.fetch<FaqDetails | string>(request));
    // Web folders may serve the file as plain text.
    return typeof body === 'string' ? parseOrKeep(body) : body;
  }
}

function parseOrKeep(text: string): FaqDetails {
  try {
    // `trim` also takes off a byte order mark, which `JSON.parse` would refuse.
    return JSON.parse(text.trim());
  } catch {
    // A string has no `faqs`, so `isEmpty` recognises it.
    return text as unknown as FaqDetails;
  }
}
