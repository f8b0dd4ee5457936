/*
 * Reads forms through the cache, with the server and the files shipped with the app as sources.
 * The parts of a request are joined into an id that names both the cached item and the shipped
 * file. Whatever source answered, the result is brought into one shape at the end.
 */
import type { ConnectionType } from '@platform/network';
import { defer, map, type Observable } from 'rxjs';
import { appRequest, askForResult } from '../api/ask-platform';
import { type ApiService, HttpRequestType, NetworkError } from '../api/types';
import type { SdkConfig } from '../config';
import type { FileService } from '../file/types';
import type { CachedItemStore } from '../store/types';
import { FilePathUtil } from '../util/paths';
import type { FormRequest, FormResult, FormService } from './types';

const FORM_LOCAL_KEY = 'form-';

export class FormServiceImpl implements FormService {
  constructor(
    private readonly config: SdkConfig['formServiceConfig'],
    private readonly api: ApiService,
    private readonly files: FileService,
    private readonly cachedItems: CachedItemStore,
    private readonly connectionType: () => ConnectionType,
  ) {}

  getForm<Field>(request: FormRequest): Observable<FormResult<Field>> {
    const { type, subType, action, rootOrgId, from } = request;
    // Missing parts are left out: config, login and get give "config_login_get", and the
    // organisation "org" makes it "config_login_get_org". Each organisation thus has its own
    // cached form.
    const id = [type, subType, action, rootOrgId].filter(Boolean).join('_');
    // `defer` puts off the reading until someone subscribes, and repeats it for each subscription.
    return defer(() =>
      this.cachedItems.getFrom(from, {
        id,
        itemKey: FORM_LOCAL_KEY,
        fromServer: () => this.readFromServer<FormResult<Field>>(request),
        fromFile: () => this.readFromFile<FormResult<Field>>(id),
      }),
    ).pipe(
      // Some servers answer with what is in the form alone.
      map((result) => (result.form ? result : { form: result as unknown as FormResult<Field>['form'] })),
    );
  }

  private async readFromServer<T extends object>(form: FormRequest): Promise<T> {
    // Popups ask for forms while the phone is offline, and have to appear at once.
    if (this.connectionType() === 'none') throw new NetworkError('Without a connection, no form can be read.');
    // Reached only with a connection. The error thrown before it rejects this source, which lets
    // the cache answer with a kept form.
    const request = appRequest(HttpRequestType.POST, `${this.config.apiPath}/read`).withBody({ request: form }).build();
    return askForResult(this.api, request);
  }

  private async readFromFile<T>(id: string): Promise<T> {
    const path = `${FilePathUtil.ASSETS_PATH}${this.config.formConfigDirPath}/${FORM_LOCAL_KEY}${id}.json`;
    // Shipped files wrap the form in `result`, as the server does, and the wrapping is taken off
    // here.
    return JSON.parse(await this.files.readFileFromAssets(path)).result;
  }
}
