export { DialogPopupComponent } from './dialog-popup/dialog-popup.component';
export { QvDownloadPopupComponent } from './qv-download-popup/qv-download-popup.component';
export { QvGenericPopoverComponent } from './qv-generic-popover/qv-generic-popover.component';
export { QvInsufficientStoragePopupComponent } from './qv-insufficient-storage-popup/qv-insufficient-storage-popup.component';
export { QvNoNetworkPopupComponent } from './qv-no-network-popup/qv-no-network-popup.component';
export { QvPopoverComponent } from './qv-popover/qv-popover.component';
export { UpgradePopoverComponent } from './upgrade-popover/upgrade-popover.component';
