/*
 * Offers the standalone confirmation modal to callers that import NgModules.
 */
import { NgModule } from '@angular/core';
import { ConfirmationModalComponent } from './confirmation-modal.component';

const WIDGETS = [ConfirmationModalComponent];

@NgModule({ imports: WIDGETS, exports: WIDGETS })
export class ModalModule {}
