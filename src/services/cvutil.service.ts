import { HttpClient } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@src/config/app-config';
import { firstValueFrom, map, type Observable } from 'rxjs';

/** A request that the partner platform makes for the app. */
export interface MiddlewarePayload {
  /** `environment` of `AppConfig` and a path. */
  url: string;
  method?: 'POST';
  headers?: Record<string, string>;
  body: { request: object };
}

@Injectable({ providedIn: 'root' })
export class CvutilService {
  private readonly http = inject(HttpClient);

  /** Has the partner make a request, and answers the `response` of the result: the sections of an assembled page. */
  async apiMiddleWare<Response>(payload: MiddlewarePayload): Promise<Response> {
    return (await firstValueFrom(this.request<{ response: Response }>(payload))).response;
  }

  /** Has the partner make a request, and answers its whole result. Unsubscribing cancels the request. */
  request<Result>({ url, method, body }: MiddlewarePayload): Observable<Result> {
    const { apiBaseUrl, baseUrls, apiConstants, rootOrgId } = AppConfig;
    return this.http
      .post<{ result: { result: Result } }>(apiBaseUrl + baseUrls.quorvel + apiConstants.middleware, {
        url,
        method,
        body: { request: { ...body.request, source: 'app' } },
        headers: {
          'X-Channel-Id': rootOrgId,
          ts: new Date().toISOString(),
          'X-Org-code': rootOrgId,
          'X-App-Id': 'production.production.mobile',
          'Content-Type': 'application/json',
          Accept: 'application/json',
          'X-Source': 'app',
        },
      })
      .pipe(map((answer) => answer.result.result));
  }
}
