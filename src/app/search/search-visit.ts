import { Injectable } from '@angular/core';
import { whileShown } from '@src/util/while-shown';

/** Tells the components inside the search page whether it is in front. Ionic only tells the page itself. */
@Injectable()
export class SearchVisit {
  readonly isShown = whileShown();
}
