import { Directive, ElementRef, inject, input } from '@angular/core';

import { CoreFileTaps } from '@providers/file-taps';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSExternalFile } from '@providers/ws';

/** Downloads a file if needed, and opens it. */
@Directive({ selector: '[core-download-file]', host: { '(click)': 'open($event)' } })
export class CoreDownloadFileDirective {
    readonly file = input<CoreWSExternalFile | undefined | null | ''>(undefined, { alias: 'core-download-file' });
    readonly component = input<string>();
    readonly componentId = input<string | number>();

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly taps = inject(CoreFileTaps);

    protected async open(event: Event): Promise<void> {
        const file = this.file();
        if (!file) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
        try {
            await this.taps.openFile(file, this.element, this.component(), this.componentId());
        } catch (error) {
            void this.dom.showErrorModalDefault(error, 'core.errordownloading', true);
        }
    }
}
