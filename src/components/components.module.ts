import { CoreBSTooltipComponent } from './bs-tooltip/bs-tooltip';
import { CoreChartComponent } from './chart/chart';
import { CoreChronoComponent } from './chrono/chrono';
import { CoreContextMenuComponent } from './context-menu/context-menu';
import { CoreContextMenuItemComponent } from './context-menu/context-menu-item';
import { CoreContextMenuPopoverComponent } from './context-menu/context-menu-popover';
import { CoreCoursePickerMenuPopoverComponent } from './course-picker-menu-popover/course-picker-menu-popover';
import { CoreDownloadRefreshComponent } from './download-refresh/download-refresh';
import { CoreDynamicComponent } from './dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from './empty-box/empty-box';
import { CoreFileComponent } from './file/file';
import { CoreFilesComponent } from './files/files';
import { CoreIconComponent } from './icon/icon';
import { CoreIframeComponent } from './iframe/iframe';
import { CoreInfiniteLoadingComponent } from './infinite-loading/infinite-loading';
import { CoreInputErrorsComponent } from './input-errors/input-errors';
import { CoreIonTabComponent } from './ion-tabs/ion-tab';
import { CoreIonTabsComponent } from './ion-tabs/ion-tabs';
import { CoreLoadingComponent } from './loading/loading';
import { CoreLocalFileComponent } from './local-file/local-file';
import { CoreMarkRequiredComponent } from './mark-required/mark-required';
import { CoreNavBarButtonsComponent } from './navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from './navigation-bar/navigation-bar';
import { CoreProgressBarComponent } from './progress-bar/progress-bar';
import { CoreRecaptchaModalComponent } from './recaptcha/modal';
import { CoreRecaptchaComponent } from './recaptcha/recaptcha';
import { CoreSendMessageFormComponent } from './send-message-form/send-message-form';
import { CoreShowPasswordComponent } from './show-password/show-password';
import { CoreSitePickerComponent } from './site-picker/site-picker';
import { CoreSplitViewComponent } from './split-view/split-view';
import { CoreStyleComponent } from './style/style';
import { CoreTabComponent } from './tabs/tab';
import { CoreTabsComponent } from './tabs/tabs';
import { CoreTimerComponent } from './timer/timer';
import { CoreUserAvatarComponent } from './user-avatar/user-avatar';

// The compiler imports the members from where it finds the list.
export * from './bs-tooltip/bs-tooltip';
export * from './chart/chart';
export * from './chrono/chrono';
export * from './context-menu/context-menu';
export * from './context-menu/context-menu-item';
export * from './context-menu/context-menu-popover';
export * from './course-picker-menu-popover/course-picker-menu-popover';
export * from './download-refresh/download-refresh';
export * from './dynamic-component/dynamic-component';
export * from './empty-box/empty-box';
export * from './file/file';
export * from './files/files';
export * from './icon/icon';
export * from './iframe/iframe';
export * from './infinite-loading/infinite-loading';
export * from './input-errors/input-errors';
export * from './ion-tabs/ion-tab';
export * from './ion-tabs/ion-tabs';
export * from './loading/loading';
export * from './local-file/local-file';
export * from './mark-required/mark-required';
export * from './navbar-buttons/navbar-buttons';
export * from './navigation-bar/navigation-bar';
export * from './progress-bar/progress-bar';
export * from './recaptcha/modal';
export * from './recaptcha/recaptcha';
export * from './send-message-form/send-message-form';
export * from './show-password/show-password';
export * from './site-picker/site-picker';
export * from './split-view/split-view';
export * from './style/style';
export * from './tabs/tab';
export * from './tabs/tabs';
export * from './timer/timer';
export * from './user-avatar/user-avatar';

/** The components that every screen, and every template of a site, may use. */
export const CoreComponentsModule = [
    CoreLoadingComponent,
    CoreMarkRequiredComponent,
    CoreInputErrorsComponent,
    CoreShowPasswordComponent,
    CoreSplitViewComponent,
    CoreIframeComponent,
    CoreProgressBarComponent,
    CoreEmptyBoxComponent,
    CoreFileComponent,
    CoreFilesComponent,
    CoreIconComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreContextMenuPopoverComponent,
    CoreCoursePickerMenuPopoverComponent,
    CoreChartComponent,
    CoreChronoComponent,
    CoreDownloadRefreshComponent,
    CoreLocalFileComponent,
    CoreSitePickerComponent,
    CoreTabsComponent,
    CoreTabComponent,
    CoreNavBarButtonsComponent,
    CoreDynamicComponent,
    CoreSendMessageFormComponent,
    CoreTimerComponent,
    CoreRecaptchaComponent,
    CoreRecaptchaModalComponent,
    CoreNavigationBarComponent,
    CoreIonTabsComponent,
    CoreIonTabComponent,
    CoreInfiniteLoadingComponent,
    CoreUserAvatarComponent,
    CoreStyleComponent,
    CoreBSTooltipComponent,
] as const;
