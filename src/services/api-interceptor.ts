import type { HttpEvent, HttpHandler, HttpInterceptor, HttpRequest } from '@angular/common/http';
import { inject, Injectable, Injector } from '@angular/core';
import { AppConfig } from '@src/config/app-config';
import { AUTH_SERVICE } from '@src/config/sdk-tokens';
import { catchError, defer, type Observable, of, switchMap, timeout } from 'rxjs';

/** A browser would wait for minutes for a server that has taken the request and says nothing. */
const PATIENCE = 30_000;

/** Adds the signed-in user's token to requests to the partner platform, and to no others, and gives them up in time. */
@Injectable()
export class ApiInterceptor implements HttpInterceptor {
  private readonly injector = inject(Injector);

  intercept(request: HttpRequest<unknown>, next: HttpHandler): Observable<HttpEvent<unknown>> {
    // With the "/", or a host whose name only begins like the partner's would get the token.
    if (!request.url.startsWith(AppConfig.apiBaseUrl + '/')) return next.handle(request);
    // Asked for only now: the app loads its texts through this interceptor before the SDK exists.
    return defer(() => this.injector.get(AUTH_SERVICE).getSession()).pipe(
      catchError(() => of(undefined)),
      switchMap((session) => next.handle(session?.access_token ? signed(request, session.access_token) : request)),
      timeout(PATIENCE),
    );
  }
}

const signed = (request: HttpRequest<unknown>, token: string): HttpRequest<unknown> =>
  request.clone({ setHeaders: { Authorization: `Bearer ${token}`, 'X-authenticated-user-token': token } });
