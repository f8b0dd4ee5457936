import type { Signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { appName, stateName } from '@platform/app-version';
import { catchError, EMPTY, from } from 'rxjs';

/** The app's name; "" until it is read, and when it can't be. Call it while a component is created. */
export const appNameSignal = (): Signal<string> =>
  toSignal(from(appName()).pipe(catchError(() => EMPTY)), { initialValue: '' });

/** The same for the name of the state whose edition this is. */
export const stateNameSignal = (): Signal<string> => toSignal(from(stateName()), { initialValue: '' });
