import { TranslateService } from '@ngx-translate/core';

import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';

import { CoreFileSizeSum } from './dom-types';
import { CoreTextUtilsProvider } from './text';

export interface CoreDownloadQuestionOptions {
    message?: string;
    unknownMessage?: string;
    wifiThreshold?: number;
    limitedThreshold?: number;
    alwaysConfirm?: boolean;
}

interface Services {
    app: CoreAppProvider;
    text: CoreTextUtilsProvider;
    translate: TranslateService;
}

/**
 * The question to ask before a download; nothing when it may simply start.
 *
 * @param freeSpace The free space in bytes; undefined when it is not known.
 * @throws The translated reason when the device has no room for it.
 */
export function getDownloadQuestion(
    { size, total }: CoreFileSizeSum,
    freeSpace: number | undefined,
    options: CoreDownloadQuestionOptions,
    { app, text, translate }: Services,
): string | undefined {
    const { alwaysConfirm } = options;
    const wifiThreshold = options.wifiThreshold ?? CoreConstants.WIFI_DOWNLOAD_THRESHOLD;
    const limitedThreshold = options.limitedThreshold ?? CoreConstants.DOWNLOAD_THRESHOLD;
    const readableSize = text.bytesToSize(size, 2);
    const isLimited = app.isNetworkAccessLimited();

    let available = freeSpace;
    if (available !== undefined && app.isAndroid()) {
        if (size > available - CoreConstants.MINIMUM_FREE_SPACE) {
            throw translate.instant('core.course.insufficientavailablespace', { size: readableSize });
        }
    } else if (available !== undefined && available >= CoreConstants.IOS_FREE_SPACE_THRESHOLD && size <= available / 2) {
        // Elsewhere the figure is only right when the space runs low.
        available = undefined;
    }

    const availableSpace =
        available === undefined
            ? ''
            : translate.instant('core.course.availablespace', { available: text.bytesToSize(available, 2) });
    const ask = (key: string): string =>
        (isLimited ? translate.instant('core.course.confirmlimiteddownload') : '') +
        translate.instant(key, { size: readableSize, availableSpace });

    if (size < 0 || (size === 0 && !total)) {
        return ask(options.unknownMessage || 'core.course.confirmdownloadunknownsize');
    }
    if (!total) {
        return ask('core.course.confirmpartialdownloadsize');
    }
    if (alwaysConfirm || size >= wifiThreshold || (isLimited && size >= limitedThreshold)) {
        return ask(options.message || (size === 0 ? 'core.course.confirmdownloadzerosize' : 'core.course.confirmdownload'));
    }

    return undefined;
}
