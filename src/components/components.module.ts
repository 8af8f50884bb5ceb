import { CoreAttachmentsComponent } from './attachments/attachments';
import { CoreBSTooltipComponent } from './bs-tooltip/bs-tooltip';
import { CoreDownloadRefreshComponent } from './download-refresh/download-refresh';
import { CoreEmptyBoxComponent } from './empty-box/empty-box';
import { CoreFileComponent } from './file/file';
import { CoreFilesComponent } from './files/files';
import { CoreIconComponent } from './icon/icon';
import { CoreIframeComponent } from './iframe/iframe';
import { CoreIonTabComponent } from './ion-tabs/ion-tab';
import { CoreIonTabsComponent } from './ion-tabs/ion-tabs';
import { CoreLoadingComponent } from './loading/loading';
import { CoreLocalFileComponent } from './local-file/local-file';
import { CoreProgressBarComponent } from './progress-bar/progress-bar';

// The compiler imports the members from where it finds the list.
export * from './attachments/attachments';
export * from './bs-tooltip/bs-tooltip';
export * from './download-refresh/download-refresh';
export * from './empty-box/empty-box';
export * from './file/file';
export * from './files/files';
export * from './icon/icon';
export * from './iframe/iframe';
export * from './ion-tabs/ion-tab';
export * from './ion-tabs/ion-tabs';
export * from './loading/loading';
export * from './local-file/local-file';
export * from './progress-bar/progress-bar';

/** The components that every screen, and every template of a site, may use. */
export const CoreComponentsModule = [
    CoreLoadingComponent,
    CoreIframeComponent,
    CoreProgressBarComponent,
    CoreEmptyBoxComponent,
    CoreIconComponent,
    CoreDownloadRefreshComponent,
    CoreIonTabsComponent,
    CoreIonTabComponent,
    CoreBSTooltipComponent,
    CoreFileComponent,
    CoreFilesComponent,
    CoreLocalFileComponent,
    CoreAttachmentsComponent,
] as const;
