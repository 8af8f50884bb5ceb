import { ChangeDetectionStrategy, Component, effect, inject, signal, untracked } from '@angular/core';

import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreAttachment, CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModAssignSubmissionPluginComponent } from '../../../classes/submission-plugin-component';
import { AddonModAssignPluginContentsComponent } from '../../../components/plugin-contents/plugin-contents';
import { AddonModAssignProvider } from '../../../providers/assign';
import { AddonModAssignHelperProvider } from '../../../providers/assign-helper';
import type { AddonModAssignPlugin } from '../../../providers/records';
import { AddonModAssignWaitingData } from '../../../providers/waiting-data';
import { AddonModAssignSubmissionFileHandler, getWaitingFiles } from '../providers/handler';

/** The files of a submission, to be opened or changed. */
@Component({
    selector: 'addon-mod-assign-submission-file',
    template: `
        @if (edit()) {
            @if (files(); as files) {
                <h3>{{ plugin().name }}</h3>
                <core-attachments
                    [files]="files"
                    [maxSize]="configs()['maxsubmissionsizebytes']"
                    [maxSubmissions]="configs()['maxfilesubmissions']"
                    [component]="component"
                    [componentId]="assign().cmid"
                    [acceptedTypes]="configs()['filetypeslist']"
                    [allowOffline]="allowOffline()"
                    [draft]="{
                        contextLevel: 'module',
                        contextInstanceId: assign().cmid,
                        extraParams: { userid: userId, action: 'editsubmission' },
                    }"
                />
            } @else {
                <core-loading [hideUntil]="false" />
            }
        } @else if (files()?.length) {
            <addon-mod-assign-plugin-contents [assign]="assign()" [name]="plugin().name" [files]="files()!" />
        }
    `,
    styles: `
        h3 {
            margin: 0 0 var(--core-space-2);
            font-size: 0.9375rem;
            font-weight: 600;
        }

        core-attachments {
            margin-inline: calc(-1 * var(--core-space-4));
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModAssignPluginContentsComponent, CoreAttachmentsComponent, CoreLoadingComponent],
})
export class AddonModAssignSubmissionFileComponent extends AddonModAssignSubmissionPluginComponent {
    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected readonly files = signal<CoreAttachment[] | undefined>(undefined);

    protected readonly userId = inject(CoreSitesProvider).getCurrentSiteUserId();
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly handler = inject(AddonModAssignSubmissionFileHandler);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly waiting = inject(AddonModAssignWaitingData);

    constructor() {
        super();
        effect(() => {
            const plugin = this.plugin();
            untracked(() => void this.load(plugin));
        });
    }

    private async load(plugin: AddonModAssignPlugin): Promise<void> {
        const files = await this.getFiles();
        if (plugin !== this.plugin() || (this.edit() && this.files())) {
            return;
        }
        if (this.edit()) {
            // The handler finds there what the form holds. Others, who only look, must leave it alone.
            this.handler.openForm(this.assign(), this.plugin(), files);
        }
        this.files.set(files);
    }

    private async getFiles(): Promise<CoreAttachment[]> {
        const waiting = getWaitingFiles(await this.waiting.read(this.assign(), this.submission()));
        if (!waiting) {
            return [...this.assignments.getSubmissionPluginAttachments(this.plugin())];
        }
        const { FOLDER_NAME } = AddonModAssignSubmissionFileHandler;
        const stored = waiting.offline
            ? await this.helper.getStoredSubmissionFiles(this.assign().id, FOLDER_NAME).catch(() => [])
            : [];

        return [...waiting.online, ...this.uploader.markOfflineFiles(stored)];
    }
}
