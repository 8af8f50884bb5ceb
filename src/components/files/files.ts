import { ChangeDetectionStrategy, Component, computed, DoCheck, inject, input } from '@angular/core';

import { keepSameEntries } from '@classes/same-entries';
import { CoreTrackedList } from '@classes/tracked-list';
import { CoreFileComponent } from '@components/file/file';
import { CoreLocalFileComponent } from '@components/local-file/local-file';
import { FileEntry } from '@device/files';
import { CoreFormatTextDirective } from '@directives/format-text';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile } from '@providers/ws';

/** A list of files: those of the site, those of the device that are sent later and, if wanted, pictures, sound and film as such. */
@Component({
    selector: 'core-files',
    template: `
        @if (contentText()) {
            <core-format-text [text]="contentText()" [filter]="false" [component]="component()" [componentId]="componentId()" />
        }
        @for (entry of listed(); track entry.key) {
            @if (entry.local) {
                <core-local-file [file]="entry.local" />
            } @else if (entry.remote) {
                <core-file
                    [file]="entry.remote"
                    [component]="component()"
                    [componentId]="componentId()"
                    [alwaysDownload]="alwaysDownload()"
                    [canDownload]="canDownload()"
                    [showSize]="showSize()"
                    [showTime]="showTime()"
                />
            }
        }
    `,
    styles: `
        // Such lists stand within texts, whose margins are theirs too.
        :host {
            --core-file-indent: 0px;
            display: block;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFileComponent, CoreFormatTextDirective, CoreLocalFileComponent],
})
export class CoreFilesComponent implements DoCheck {
    /** Entries of the device have a name, those of the site a file name. */
    readonly files = input<readonly (CoreWSExternalFile | FileEntry)[] | null>();
    readonly component = input<string>();
    readonly componentId = input<CoreFilepoolComponentId>();
    readonly alwaysDownload = input<unknown>();
    readonly canDownload = input<unknown>(true);
    readonly showSize = input<unknown>(true);
    readonly showTime = input<unknown>(true);
    readonly showInline = input<unknown>(false);

    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly list = new CoreTrackedList<CoreWSExternalFile | FileEntry>();

    /** Those of the device have nothing by which they could be told apart. */
    private readonly entries = keepSameEntries(this.list.entries, (file) => ('fileurl' in file ? JSON.stringify(file) : file));

    private readonly inline = computed(() => {
        const html = new Map<CoreWSExternalFile | FileEntry, string>();
        for (const file of this.utils.isTrueOrOne(this.showInline()) ? this.entries() : []) {
            const embedded = this.mimetypes.getEmbeddedHtml(file);
            if (embedded) {
                html.set(file, embedded);
            }
        }

        return html;
    });
    protected readonly contentText = computed(() => [...this.inline().values()].map((html) => `<br>${html}`).join(''));
    protected readonly listed = computed(() =>
        this.entries()
            .filter((file) => !this.inline().has(file))
            .map((file) =>
                'name' in file && file.name
                    ? { key: file, local: file as FileEntry }
                    : { key: file, remote: file as CoreWSExternalFile },
            ),
    );

    ngDoCheck(): void {
        this.list.check(this.files());
    }
}
