import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    input,
    OnChanges,
    output,
    signal,
    SimpleChanges,
    untracked,
} from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreScreen } from '@navigation/screen';
import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { CoreIconComponent } from '@components/icon/icon';
import { currentIconName } from '@components/icon/icon-names';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import type { CorePackageStatus } from '@singletons/constants';
import { readFlag } from '@singletons/flag';
import { isSecondClick } from '@singletons/second-click';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreHasContentPipe } from '@pipes/has-content';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { isPlainName } from '../../classes/plain-name';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseContextMenus } from '../../downloads/context-menu';
import { CoreCourseModuleHandlerButton, CoreCourseModuleHandlerData } from '../../providers/module-handler';
import { CoreCourseModulePrefetchDelegate } from '../../downloads/module-prefetch-delegate';
import { CoreCoursePackageStatusEvents } from '../../downloads/package-status-events';
import { CoreCourseModuleCompletionData, CoreCourseModuleData, CoreCourseSection } from '../../providers/records';
import { CoreCourseModuleCompletionComponent } from '../module-completion/module-completion';

/** Which row started a download that has succeeded. */
export interface CoreCourseModuleStatusChangedData {
    sectionId?: number;
    moduleId: number;
    courseId: number;
}

const NO_DATA: CoreCourseModuleHandlerData = { icon: '', title: '' };

/** The icon as a plain picture in the colour of the text; nothing for an icon of a font. */
const getIconMask = (name: string): string | undefined =>
    name.startsWith('fa-') ? undefined : `url("svg/${encodeURIComponent(currentIconName(name))}.svg")`;

/** One activity or resource as a row, as its handler wants it shown. Courses have many: a row is made of plain elements. */
@Component({
    selector: 'core-course-module',
    templateUrl: './module.html',
    styleUrl: './module.scss',
    host: { '[id]': '"core-course-module-" + module().id', '[class]': 'data().class ?? ""' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHasContentPipe,
        CoreCourseModuleCompletionComponent,
        CoreDownloadRefreshComponent,
        CoreExternalContentDirective,
        CoreFormatTextDirective,
        CoreIconComponent,
        IonSpinner,
        TranslatePipe,
    ],
})
export class CoreCourseModuleComponent implements OnChanges {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    readonly section = input<CoreCourseSection>();
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: readFlag });
    readonly completionChanged = output<CoreCourseModuleCompletionData>();
    readonly statusChanged = output<CoreCourseModuleStatusChangedData>();

    /** Its handler may go on changing the record, and the row follows. */
    protected readonly data = computed(() => this.module().handlerData ?? NO_DATA);
    /** Who cannot see the icon hears what type it is. */
    protected readonly a11yTitle = computed(() => {
        const { a11yTitle, title } = this.data();
        const name = a11yTitle ?? title;

        return name && isPlainName(name) ? `${name} ${this.module().modnametranslated ?? ''}` : null;
    });
    protected readonly isPlainTitle = computed(() => isPlainName(this.data().title ?? ''));
    protected readonly isAvailable = computed(() => this.module().uservisible !== false);
    protected readonly isSiteIcon = computed(() => /^https?:/.test(this.data().icon));
    protected readonly buttons = computed(
        () => this.data().buttons?.map((button) => ({ button, mask: getIconMask(button.icon) })) ?? [],
    );
    protected readonly status = signal<CorePackageStatus | undefined>(undefined);
    protected readonly spinner = signal(false);
    protected readonly canCheckUpdates = signal(false);

    private readonly contextMenus = inject(CoreCourseContextMenus);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly getNav = injectOpeningNav();
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly statusEvents = inject(CoreCoursePackageStatusEvents);
    private readonly screen = new CoreScreen();
    /** The module whose status was asked for: once is enough, events tell the rest. */
    private calculatedFor?: CoreCourseModuleData;

    constructor() {
        effect((onCleanup) => {
            const data = this.data();
            onCleanup(() => data.onDestroy?.());
        });
        effect((onCleanup) => {
            if (this.data().showDownloadButton) {
                const module = this.module();
                onCleanup(untracked(() => this.followStatus(module)));
            }
        });
        effect(() => {
            if (this.downloadEnabled() && this.data().showDownloadButton) {
                const module = this.module();
                untracked(() => void this.calculateStatus(module));
            }
        });
    }

    ngOnChanges({ module: changed }: SimpleChanges): void {
        if (changed) {
            const module = this.module();
            module.modnametranslated = this.courseProvider.translateModuleName(module.modname) || '';
        }
    }

    /** @param refresh Whether to download anew what is there. */
    async download(refresh: boolean): Promise<void> {
        const module = this.module();
        const handler = this.prefetchDelegate.getPrefetchHandlerFor(module);
        if (!handler) {
            return;
        }
        this.spinner.set(true);
        try {
            const size = await handler.getDownloadSize(module, this.courseId(), true, this.siteId);
            await this.contextMenus.prefetchModule(handler, module, size, this.courseId(), refresh, this.siteId);
            this.statusChanged.emit({ sectionId: this.section()?.id, moduleId: module.id, courseId: this.courseId() });
        } catch (error) {
            this.spinner.set(false);
            this.screen.showError(error, 'core.errordownloading');
        }
    }

    protected showStatus(status: CorePackageStatus): void {
        this.status.set(status);
        this.spinner.set(false);
        this.data().updateStatus?.(status);
    }

    protected open(event: Event): void {
        const nav = this.getNav();
        if (nav && this.isAvailable() && !isSecondClick(event)) {
            this.data().action?.(event, nav, this.module(), this.courseId());
        }
    }

    protected press(event: Event, button: CoreCourseModuleHandlerButton): void {
        event.preventDefault();
        event.stopPropagation();
        const nav = this.getNav();
        if (nav) {
            button.action(event, nav, this.module(), this.courseId());
        }
    }

    private async calculateStatus(module: CoreCourseModuleData): Promise<void> {
        if (this.calculatedFor?.id === module.id) {
            return;
        }
        this.calculatedFor = module;
        this.spinner.set(true);
        try {
            this.showStatus(await this.prefetchDelegate.getModuleStatus(module, this.courseId()));
        } catch {
            this.spinner.set(false);
        }
    }

    private followStatus(module: CoreCourseModuleData): () => void {
        const handler = this.prefetchDelegate.getPrefetchHandlerFor(module);
        this.canCheckUpdates.set(this.prefetchDelegate.canCheckUpdates());

        return handler
            ? this.statusEvents.follow(this.siteId, handler.component, module.id, (status) =>
                  // Also while the page offers no downloads: it shows how things stand when it does again.
                  this.showStatus(this.prefetchDelegate.determineModuleStatus(module, status)),
              )
            : () => undefined;
    }
}
