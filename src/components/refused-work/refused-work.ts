import { ChangeDetectionStrategy, Component, computed, effect, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreScreen } from '@navigation/screen';
import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { FileEntry } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider, groupRefusedWork } from '@providers/sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** What the user wrote and added, and nobody but this device has. */
export interface CoreKeptWork {
    /** HTML, as the text: what became of it. */
    warning: string;
    text: string;
    files: FileEntry[];
    forget(): Promise<unknown>;
}

/**
 * What the site refused of the work done offline, with the text and the files of the user, until they dismiss it. It stands at the top of
 * the page of an item (`itemId`) or of an activity (`activityId`). Without a component it shows all of the account, also of places that
 * open no more.
 */
@Component({
    selector: 'core-refused-work',
    template: `
        @for (shown of list(); track shown.id) {
            <section class="core-refused-work" role="status">
                <p class="core-refused-work-warning">
                    <core-icon name="warning-outline" color="warning" />
                    <span>{{ shown.warning }}</span>
                </p>
                @if (shown.text) {
                    <blockquote>{{ shown.text }}</blockquote>
                }
                <core-files [files]="shown.files" />
                <div class="core-refused-work-buttons">
                    @if (shown.text) {
                        <ion-button fill="clear" (click)="copy(shown)">{{ 'core.copytext' | translate }}</ion-button>
                    }
                    <ion-button fill="clear" (click)="dismiss(shown)">{{ 'core.dismiss' | translate }}</ion-button>
                </div>
            </section>
        }
    `,
    styles: `
        .core-refused-work {
            margin: var(--core-space-4) max(var(--core-space-4), (100% - var(--core-box-width)) / 2);
            padding: var(--core-space-4) var(--core-space-4) var(--core-space-2);
            border: 1px solid var(--core-line);
            border-radius: var(--core-radius);
            background: var(--core-surface);
        }

        .core-refused-work-warning {
            display: flex;
            gap: var(--core-space-2);
            margin: 0;
        }

        .core-refused-work-warning core-icon {
            flex: none;
            font-size: 20px;
        }

        blockquote {
            margin: var(--core-space-3) 0 0;
            padding: 0 0 0 var(--core-space-3);
            max-height: 12em;
            overflow: auto;
            border-inline-start: 2px solid var(--core-line);
            white-space: pre-line;
            user-select: text;
        }

        .core-refused-work-buttons {
            display: flex;
            justify-content: flex-end;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFilesComponent, CoreIconComponent, IonButton, TranslatePipe],
})
export class CoreRefusedWorkComponent {
    /** Component of the feature. */
    readonly component = input<string>();
    readonly itemId = input<string | number>();
    readonly activityId = input<string | number>();
    /** The account; the current one if absent. */
    readonly siteId = input<string>();
    /** What was never sent, and can't be any more. It stands below the others. */
    readonly begun = input<CoreKeptWork>();

    private readonly sync = inject(CoreSyncProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    private readonly refused = signal<(CoreKeptWork & { id: number })[]>([]);
    protected readonly list = computed(() => {
        const begun = this.begun();
        const all = begun ? [...this.refused(), { ...begun, id: 0 }] : this.refused();

        return all.map((work) => ({ ...work, warning: this.toText(work.warning), text: this.toText(work.text) }));
    });
    /** Number of the latest reading: what an earlier one finds is old, however late it comes. */
    private reading = 0;

    constructor() {
        effect(() => void this.load(this.component(), this.itemId(), this.activityId(), this.siteId()));

        new CoreScreen().on(CoreSyncProvider.REFUSED_WORK, ({ component, siteId }) => {
            if (component === (this.component() ?? component) && siteId === (this.siteId() ?? this.sites.getCurrentSiteId())) {
                void this.load(this.component(), this.itemId(), this.activityId(), siteId);
            }
        });
    }

    protected async copy({ text }: CoreKeptWork): Promise<void> {
        await this.utils.copyToClipboard(text);
    }

    protected async dismiss({ text, files, forget }: CoreKeptWork): Promise<void> {
        // What the user wrote is nowhere else.
        if ((text || files.length) && !(await this.utils.promiseWorks(this.domUtils.showDeleteConfirm()))) {
            return;
        }
        await forget();
    }

    private async load(
        component: string | undefined,
        itemId?: string | number,
        activityId?: string | number,
        siteId?: string,
    ): Promise<void> {
        const reading = ++this.reading;
        const place = itemId !== undefined ? { itemId } : activityId !== undefined ? { activityId } : undefined;
        const read = async () => {
            if (component === undefined) {
                return this.sync.getAllRefusedWork(siteId);
            }

            return place ? this.sync.getRefusedWork(component, place, siteId) : [];
        };
        const found = await read().catch(() => []);

        const list = await Promise.all(
            groupRefusedWork(found).map(async (works) => ({
                ...works[0],
                files: await this.sync.getRefusedFiles(works[0], siteId),
                forget: () => Promise.all(works.map((work) => this.sync.removeRefusedWork(work, siteId))),
            })),
        );
        if (reading === this.reading) {
            this.refused.set(list);
        }
    }

    /** What HTML says, with its lines and paragraphs. */
    private toText(html: string): string {
        const withLines = html.replace(/<br\s*\/?>|<\/(?:p|div|li|h\d|tr)>/gi, '$&\n');

        return (this.textUtils.convertToElement(withLines).textContent ?? '').trim();
    }
}
