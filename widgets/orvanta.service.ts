import { Injectable } from '@angular/core';

/** The library's one root service. The widgets share no state, so it holds none. */
@Injectable({ providedIn: 'root' })
export class OrvantaService {}
