// The library's public names. A screen imports each widget from its own file, so that it loads no other.
export { ORVANTA_CONSTANTS } from './constants';
export * from './enums';
export { LibraryFiltersComponent } from './library-filters/library-filters.component';
export { OrvantaModule } from './orvanta.module';
export { OrvantaService } from './orvanta.service';
export type * from './types';
