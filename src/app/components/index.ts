export { ContentActionsComponent } from './content-actions/content-actions.component';
export { PbHorizontalComponent } from './pb-horizontal/pb-horizontal.component';
export { ConfirmAlertComponent } from './popups/confirm-alert/confirm-alert.component';
export { RqFooterComponent } from './rq-footer/rq-footer.component';
