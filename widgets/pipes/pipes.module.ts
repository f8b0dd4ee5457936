/*
 * Lets NgModule-based code get the standalone pipe through one import.
 */
import { NgModule } from '@angular/core';
import { MimeTypePipe } from './mime-type.pipe';

/**
 * One list feeds both imports and exports, so they cannot drift apart.
 */
const PIPES = [MimeTypePipe];

@NgModule({ imports: PIPES, exports: PIPES })
export class PipesModule {}
