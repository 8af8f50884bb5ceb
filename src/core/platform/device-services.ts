import { EnvironmentProviders, inject, provideAppInitializer, Provider } from '@angular/core';

import { DeviceAppWindow } from '@device/app-window';
import { DeviceBackButton } from '@device/back-button';
import { DeviceBadge } from '@device/badge';
import { DeviceCamera } from '@device/camera';
import { DeviceClipboard } from '@device/clipboard';
import { DeviceCredentials } from '@device/credentials';
import { DeviceDatabases } from '@device/databases';
import { DeviceDiagnostic } from '@device/diagnostic';
import { DeviceFrameScripts } from '@device/frame-scripts';
import { DeviceFileChooser } from '@device/file-chooser';
import { DeviceFileOpener } from '@device/file-opener';
import { DeviceFileTransfer } from '@device/file-transfer';
import { DeviceFiles } from '@device/files';
import { DeviceGeolocation } from '@device/geolocation';
import { DeviceGlobalization } from '@device/globalization';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { DeviceIncomingFiles } from '@device/incoming-files';
import { DeviceInformation } from '@device/information';
import { DeviceKeyboard } from '@device/keyboard';
import { DeviceLastingStorage } from '@device/lasting-storage';
import { DeviceLocalNotifications } from '@device/local-notifications';
import { DeviceLocalStorage } from '@device/local-storage';
import { DeviceMediaCapture } from '@device/media-capture';
import { DeviceNetwork } from '@device/network';
import { DevicePush } from '@device/push';
import { DeviceQRScanner } from '@device/qr-scanner';
import { DeviceScreenOrientation } from '@device/screen-orientation';
import { DeviceSplashScreen } from '@device/splash-screen';
import { DeviceStatusBar } from '@device/status-bar';
import { DeviceWakefulness } from '@device/wakefulness';
import { DeviceZip } from '@device/zip';

import { BrowserInformation } from './classes/browser-information';
import {
    BrowserAppWindow,
    BrowserBackButton,
    BrowserKeyboard,
    BrowserLocalStorage,
    BrowserScreenOrientation,
    BrowserSplashScreen,
    BrowserStatusBar,
} from './classes/browser-page';
import { BrowserCamera, BrowserMediaCapture } from './classes/capture';
import { BrowserClipboard } from './classes/clipboard';
import { BrowserCredentials } from './classes/credentials';
import { BrowserDatabases } from './classes/databases';
import { BrowserFrameScripts } from './classes/frame-scripts';
import { BrowserFile } from './classes/file';
import { BrowserFileChooser } from './classes/file-chooser';
import { BrowserFileOpener } from './classes/file-opener';
import { BrowserFileTransfer } from './classes/file-transfer';
import { BrowserDiagnostic, BrowserGeolocation } from './classes/geolocation';
import { BrowserGlobalization } from './classes/globalization';
import { BrowserInAppBrowser } from './classes/in-app-browser';
import { BrowserIncomingFiles } from './classes/incoming-files';
import { BrowserLastingStorage } from './classes/lasting-storage';
import { BrowserLaunches } from './classes/launches';
import { BrowserLocalNotifications } from './classes/local-notifications';
import { BrowserNetwork } from './classes/network';
import { BrowserBadge, BrowserPush } from './classes/push';
import { BrowserQRScanner } from './classes/qr-scanner';
import { SystemNotices } from './classes/system-notices';
import { BrowserWakefulness } from './classes/wakefulness';
import { BrowserZip } from './classes/zip';

/**
 * What stands behind each device ability in a browser. The only place that chooses: phone plug-ins and the desktop shell
 * get lists of their own beside this one, and everything above asks for the abstract class in `src/device`.
 */
export const browserDeviceServices: Provider[] = [
    { provide: DeviceAppWindow, useClass: BrowserAppWindow },
    { provide: DeviceBackButton, useClass: BrowserBackButton },
    { provide: DeviceBadge, useClass: BrowserBadge },
    { provide: DeviceCamera, useClass: BrowserCamera },
    { provide: DeviceClipboard, useClass: BrowserClipboard },
    { provide: DeviceCredentials, useClass: BrowserCredentials },
    { provide: DeviceDatabases, useClass: BrowserDatabases },
    { provide: DeviceDiagnostic, useClass: BrowserDiagnostic },
    { provide: DeviceFrameScripts, useClass: BrowserFrameScripts },
    { provide: DeviceFileChooser, useClass: BrowserFileChooser },
    { provide: DeviceFileOpener, useClass: BrowserFileOpener },
    { provide: DeviceFileTransfer, useClass: BrowserFileTransfer },
    { provide: DeviceFiles, useClass: BrowserFile },
    { provide: DeviceGeolocation, useClass: BrowserGeolocation },
    { provide: DeviceGlobalization, useClass: BrowserGlobalization },
    { provide: DeviceInAppBrowser, useClass: BrowserInAppBrowser },
    { provide: DeviceIncomingFiles, useClass: BrowserIncomingFiles },
    { provide: DeviceInformation, useClass: BrowserInformation },
    { provide: DeviceKeyboard, useClass: BrowserKeyboard },
    { provide: DeviceLastingStorage, useClass: BrowserLastingStorage },
    { provide: DeviceLocalNotifications, useExisting: BrowserLocalNotifications },
    { provide: DeviceLocalStorage, useClass: BrowserLocalStorage },
    { provide: DeviceMediaCapture, useClass: BrowserMediaCapture },
    { provide: DeviceNetwork, useClass: BrowserNetwork },
    { provide: DevicePush, useClass: BrowserPush },
    { provide: DeviceQRScanner, useClass: BrowserQRScanner },
    { provide: DeviceScreenOrientation, useClass: BrowserScreenOrientation },
    { provide: DeviceSplashScreen, useClass: BrowserSplashScreen },
    { provide: DeviceStatusBar, useClass: BrowserStatusBar },
    { provide: DeviceWakefulness, useClass: BrowserWakefulness },
    { provide: DeviceZip, useClass: BrowserZip },
];

/** What a browser needs besides, once the app starts. */
export const browserStart: EnvironmentProviders = provideAppInitializer(() => {
    inject(BrowserLaunches).listen();
    // People may click one while the app starts.
    inject(SystemNotices);
});
