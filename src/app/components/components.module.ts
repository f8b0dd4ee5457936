import { NgModule } from '@angular/core';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { FilterPipe } from '@src/pipes/filter.pipe';
import { ApplicationHeaderComponent } from './application-header/application-header.component';
import { ConfirmAlertComponent, PbHorizontalComponent, RqFooterComponent } from './index';
import {
  AccountRecoveryInfoComponent,
  DialogPopupComponent,
  EditContactDetailsPopupComponent,
  EditContactVerifyPopupComponent,
  QvDownloadPopupComponent,
  QvGenericPopoverComponent,
  QvInsufficientStoragePopupComponent,
  QvNoNetworkPopupComponent,
  QvPopoverComponent,
  TeacherIdVerificationComponent,
  UpgradePopoverComponent,
} from './popups';
import { ProfileAvatarComponent } from './profile-avatar/profile-avatar.component';
import { SignInCardComponent } from './sign-in-card/sign-in-card.component';
import { SkeletonItemComponent } from './skeleton-item/skeleton-item.component';
import { TextBookCardComponent } from './text-book-card/text-book-card.component';
import { ViewAllCardComponent } from './view-all-card/view-all-card.component';

const COMPONENTS = [
  AccountRecoveryInfoComponent,
  ApplicationHeaderComponent,
  ConfirmAlertComponent,
  DialogPopupComponent,
  EditContactDetailsPopupComponent,
  EditContactVerifyPopupComponent,
  PbHorizontalComponent,
  ProfileAvatarComponent,
  QvDownloadPopupComponent,
  QvGenericPopoverComponent,
  QvInsufficientStoragePopupComponent,
  QvNoNetworkPopupComponent,
  QvPopoverComponent,
  RqFooterComponent,
  SignInCardComponent,
  SkeletonItemComponent,
  TeacherIdVerificationComponent,
  TextBookCardComponent,
  UpgradePopoverComponent,
  ViewAllCardComponent,
];

/** All shared components at once. A screen imports those that it uses from their own files, so that it loads no other. */
@NgModule({ imports: COMPONENTS, exports: COMPONENTS, providers: [FileSizePipe, FilterPipe] })
export class ComponentsModule {}
