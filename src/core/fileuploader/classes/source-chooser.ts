import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { currentIconName } from '@components/icon/icon-names';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { injectLazy } from '@singletons/lazy-service';

import {
    CoreFileUploaderDelegate,
    CoreFileUploaderFlowResult,
    CoreFileUploaderHandlerDataToReturn,
    CoreFileUploaderHandlerResult,
} from '../providers/delegate';

export interface SourceChooserOptions {
    title: string;
    maxSize: number;
    /** Whether the file is uploaded at once. */
    upload: boolean;
    allowOffline: boolean;
    mimetypes?: string[];
}

/** Asks where a file is to come from. */
export class SourceChooser {
    private readonly app = inject(CoreAppProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly delegate = inject(CoreFileUploaderDelegate);
    private readonly translate = inject(TranslateService);
    private readonly sheets = injectLazy(() =>
        import('@ionic/angular/action-sheet-controller').then((m) => m.ActionSheetController),
    );

    /**
     * Shows the sources until one of them has given a file: after a failure the user may try another. Fails only when the user
     * goes back.
     *
     * @param finish Makes a file out of what a source gave.
     */
    async choose(
        options: SourceChooserOptions,
        finish: (result: CoreFileUploaderHandlerResult) => Promise<CoreFileUploaderFlowResult>,
    ): Promise<CoreFileUploaderFlowResult> {
        const { maxSize, upload, allowOffline, mimetypes } = options;
        const chosen = Promise.withResolvers<CoreFileUploaderFlowResult>();
        const sources = this.delegate.getHandlers(mimetypes).sort((a, b) => b.priority - a.priority);
        let isBusy = false;

        const run = async (source: CoreFileUploaderHandlerDataToReturn) => {
            if (isBusy || !source.action) {
                return;
            }
            if (!allowOffline && !this.app.isOnline()) {
                await this.dom.showErrorModal('core.fileuploader.errormustbeonlinetoupload', true);

                return;
            }

            isBusy = true;
            try {
                // All before the sheet goes: whoever taps "Save" through it as it fades means this file too.
                chosen.resolve(await finish(await source.action(maxSize, upload, allowOffline, source.mimetypes)));
                await sheet.dismiss();
            } catch (error) {
                await this.dom.showErrorModalDefault(error, 'core.fileuploader.errorreadingfile', true);
            } finally {
                isBusy = false;
            }
        };

        // What draws it may still have to come. A second tap would open another one.
        const loading = this.dom.showModalLoading();
        const sheet = await this.sheets()
            .then((sheets) =>
                sheets.create({
                    header: options.title,
                    buttons: [
                        { text: this.translate.instant('core.cancel'), role: 'cancel' },
                        ...sources.map((source) => ({
                            text: this.translate.instant(source.title),
                            icon: source.icon && `svg/${currentIconName(source.icon)}.svg`,
                            cssClass: source.class,
                            handler: () => {
                                void run(source);

                                // The sheet stays, for another try.
                                return false;
                            },
                        })),
                    ],
                }),
            )
            .finally(() => loading.dismiss());
        void sheet.onDidDismiss().then(() => chosen.reject(new CoreCanceledError()));
        await sheet.present();
        sources.forEach((source) => source.afterRender?.(maxSize, upload, allowOffline, source.mimetypes));

        return chosen.promise;
    }
}
