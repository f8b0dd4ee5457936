/*
 * Lets a navigation through only when there is no session; otherwise the router is sent to the
 * profile settings.
 */
import { inject, Injectable } from '@angular/core';
import { type CanActivate, RedirectCommand, Router } from '@angular/router';
import { RouterLinks } from '@src/app/constants';
import { AUTH_SERVICE } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';

/** Keeps signed-in users off a screen for guests. */
@Injectable({ providedIn: 'root' })
export class IsGuestUserGuard implements CanActivate {
  private readonly auth = inject(AUTH_SERVICE);
  private readonly router = inject(Router);

  async canActivate(): Promise<true | RedirectCommand> {
    if (!(await firstValueFrom(this.auth.getSession()))) return true;
    // The redirect is a navigation of its own, so guards on that route still run and may lead
    // elsewhere.
    return new RedirectCommand(this.router.parseUrl(`/${RouterLinks.PROFILE_SETTINGS}`));
  }
}
