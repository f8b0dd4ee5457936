/*
 * Asks the page service for the sections linked to a code, with the supported content types as a
 * filter and the user's board if there is one. The filter has to be known before the request is
 * made, so the two steps run one after the other.
 */
import { inject, Injectable } from '@angular/core';
import { CachedItemRequestSourceFrom, PageName, type PageSection } from '@sdk';
import { ContentFilterConfig } from '@src/app/constants';
import { PAGE_ASSEMBLE_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { FormAndFrameworkUtilService } from '@src/services/form-and-framework-util.service';
import { firstValueFrom } from 'rxjs';

/** Asks what is linked to a printed code. */
@Injectable({ providedIn: 'root' })
export class CodeLookUpService {
  private readonly pages = inject(PAGE_ASSEMBLE_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly forms = inject(FormAndFrameworkUtilService);

  /** Rejects when the server can't be asked and the device knows nothing of the code. */
  async sectionsOf(zorvcodes: string): Promise<PageSection[]> {
    const contentType = await this.forms.getSupportedContentFilterConfig(ContentFilterConfig.NAME_ZORVCODE);
    const board = this.appGlobal.getCurrentUser()?.board;
    // The board is spread in only when it isn't empty; otherwise the request has no userProfile at
    // all.
    const page = this.pages.getPageAssemble({
      name: PageName.ZORV_CODE,
      filters: { zorvcodes, contentType },
      source: 'app',
      from: CachedItemRequestSourceFrom.SERVER,
      ...(board?.length && { userProfile: { board } }),
    });
    // An answer without sections becomes an empty list, which callers can tell from a failure,
    // since that rejects.
    return (await firstValueFrom(page)).sections ?? [];
  }
}
