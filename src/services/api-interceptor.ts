import type { HttpEvent, HttpHandler, HttpInterceptor, HttpRequest } from '@angular/common/http';
import { inject, Injectable, Injector } from '@angular/core';
import { AppConfig } from '@src/config/app-config';
import { AUTH_SERVICE } from '@src/config/sdk-tokens';
import { catchError, defer, type Observable, of, switchMap, timeout } from 'rxjs';

/** How long a server may say nothing, in the middle of its answer, too: a browser would wait for minutes. */
const PATIENCE = 30_000;

/** Adds the signed-in user's token to requests to the partner platform, and to no others. Gives up each that falls silent. */
@Injectable()
export class ApiInterceptor implements HttpInterceptor {
  private readonly injector = inject(Injector);

  intercept(request: HttpRequest<unknown>, next: HttpHandler): Observable<HttpEvent<unknown>> {
    return this.answer(request.clone({ reportProgress: true }), next).pipe(timeout(PATIENCE));
  }

  private answer(request: HttpRequest<unknown>, next: HttpHandler): Observable<HttpEvent<unknown>> {
    // With the "/", or a host whose name only begins like the partner's would get the token.
    if (!request.url.startsWith(AppConfig.apiBaseUrl + '/')) return next.handle(request);
    // Asked for only now: the app loads its texts through this interceptor before the SDK exists.
    return defer(() => this.injector.get(AUTH_SERVICE).getSession()).pipe(
      catchError(() => of(undefined)),
      switchMap((session) => next.handle(session?.access_token ? signed(request, session.access_token) : request)),
    );
  }
}

const signed = (request: HttpRequest<unknown>, token: string): HttpRequest<unknown> =>
  request.clone({ setHeaders: { Authorization: `Bearer ${token}`, 'X-authenticated-user-token': token } });
