export { CollectionChildComponent } from './collection-child/collection-child.component';
export { ContentActionsComponent } from './content-actions/content-actions.component';
export { ContentRatingAlertComponent } from './content-rating-alert/content-rating-alert.component';
export { PbHorizontalComponent } from './pb-horizontal/pb-horizontal.component';
export { ConfirmAlertComponent } from './popups/confirm-alert/confirm-alert.component';
export { AppRatingAlertComponent } from './rating-alert/rating-alert.component';
export { RqFooterComponent } from './rq-footer/rq-footer.component';
export { SignInCardComponent } from './sign-in-card/sign-in-card.component';
