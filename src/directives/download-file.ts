import { Directive, inject, input } from '@angular/core';

import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSExternalFile } from '@providers/ws';

/** Downloads a file if needed, and opens it. */
@Directive({ selector: '[core-download-file]', host: { '(click)': 'open($event)' } })
export class CoreDownloadFileDirective {
    readonly file = input<CoreWSExternalFile | undefined | null | ''>(undefined, { alias: 'core-download-file' });
    readonly component = input<string>();
    readonly componentId = input<string | number>();

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);

    protected async open(event: Event): Promise<void> {
        const file = this.file();
        if (!file) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
        const loading = this.dom.showModalLoading();
        try {
            await this.fileHelper.downloadAndOpenFile(file, this.component(), this.componentId());
        } catch (error) {
            void this.dom.showErrorModalDefault(error, 'core.errordownloading', true);
        } finally {
            await loading.dismiss();
        }
    }
}
