/*
 * Bundles the shared components into one Angular module, so that a single import makes their
 * selectors usable in the importer's templates. One list serves as both the imports and the
 * exports of the module. The two pipes go another way: they are providers, which lets classes
 * inject them but doesn't make them usable in a template.
 */
import { NgModule } from '@angular/core';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { FilterPipe } from '@src/pipes/filter.pipe';
import { ReportAlertComponent } from '../reports/report-alert/report-alert.component';
import { ApplicationHeaderComponent } from './application-header/application-header.component';
import { AssessmentDetailsComponent } from './assessment-details/assessment-details.component';
import { DetailCardComponent } from './detail-card/detail-card.component';
import { EnrollmentDetailsComponent } from './enrollment-details/enrollment-details.component';
import { FilteroptionComponent } from './filteroption/filteroption.component';
import {
  AppRatingAlertComponent,
  CollectionChildComponent,
  ConfirmAlertComponent,
  ContentActionsComponent,
  ContentRatingAlertComponent,
  PbHorizontalComponent,
  RqFooterComponent,
  SignInCardComponent,
} from './index';
import { NotificationItemComponent } from './notification-item/notification-item.component';
import {
  AccountRecoveryInfoComponent,
  DialogPopupComponent,
  EditContactDetailsPopupComponent,
  EditContactVerifyPopupComponent,
  ImportPopoverComponent,
  QvAppSharePopupComponent,
  QvDownloadPopupComponent,
  QvGenericPopoverComponent,
  QvInsufficientStoragePopupComponent,
  QvNoNetworkPopupComponent,
  QvPopoverComponent,
  QvSharePopupComponent,
  TeacherIdVerificationComponent,
  UpgradePopoverComponent,
  ViewCreditsComponent,
} from './popups';
import { ProfileAvatarComponent } from './profile-avatar/profile-avatar.component';
import { SkeletonItemComponent } from './skeleton-item/skeleton-item.component';
import { TextBookCardComponent } from './text-book-card/text-book-card.component';
import { ViewAllCardComponent } from './view-all-card/view-all-card.component';

/**
 * Each entry has to be a standalone component, since a module can't import another kind directly.
 * Angular refuses to export a component that the module neither declares nor imports, which is why
 * the same list is given twice. A component left out is an unknown element to templates that rely
 * on this module alone. Popups that are opened by their class, as the rating alert is in its test,
 * don't need the entry for that. The names are in alphabetical order, which has no effect on how
 * they work.
 */
const COMPONENTS = [
  AccountRecoveryInfoComponent,
  AppRatingAlertComponent,
  ApplicationHeaderComponent,
  AssessmentDetailsComponent,
  CollectionChildComponent,
  ConfirmAlertComponent,
  ContentActionsComponent,
  ContentRatingAlertComponent,
  DetailCardComponent,
  DialogPopupComponent,
  EditContactDetailsPopupComponent,
  EditContactVerifyPopupComponent,
  EnrollmentDetailsComponent,
  FilteroptionComponent,
  ImportPopoverComponent,
  NotificationItemComponent,
  PbHorizontalComponent,
  ProfileAvatarComponent,
  QvAppSharePopupComponent,
  QvDownloadPopupComponent,
  QvGenericPopoverComponent,
  QvInsufficientStoragePopupComponent,
  QvNoNetworkPopupComponent,
  QvPopoverComponent,
  QvSharePopupComponent,
  ReportAlertComponent,
  RqFooterComponent,
  SignInCardComponent,
  SkeletonItemComponent,
  TeacherIdVerificationComponent,
  TextBookCardComponent,
  UpgradePopoverComponent,
  ViewAllCardComponent,
  ViewCreditsComponent,
];

/** All shared components at once. A screen imports those that it uses from their own files, so that it loads no other. */
@NgModule({ imports: COMPONENTS, exports: COMPONENTS, providers: [FileSizePipe, FilterPipe] })
export class ComponentsModule {}
