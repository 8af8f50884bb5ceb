import { ChangeDetectionStrategy, Component, computed, effect, inject, input, output, signal, untracked } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCommentsProvider } from '../../providers/comments';
import { CoreCommentsEventItem, isAboutItem } from '../../providers/records';

/** How many comments there are on something. A tap shows them. Nothing where a site has none. */
@Component({
    selector: 'core-comments',
    template: `
        @if (!disabled()) {
            @if (!commentsLoaded() && displaySpinner()) {
                <ion-spinner aria-hidden="true" />
            } @else if (commentsLoaded()) {
                <button type="button" [disabled]="countError()" (click)="openComments($event)">
                    <core-icon name="chatbubbles-outline" />
                    {{
                        countError()
                            ? ('core.comments.comments' | translate)
                            : ('core.comments.commentscount' | translate: { $a: commentsCount() })
                    }}
                </button>
            }
        }
    `,
    styles: `
        :host {
            display: block;
            min-height: var(--core-target);
        }

        :host:empty {
            display: none;
        }

        button {
            display: inline-flex;
            gap: var(--core-space-2);
            align-items: center;
            min-height: var(--core-target);
            padding: 0;
            border: 0;
            background: none;
            color: var(--core-link);
            font: inherit;
            font-weight: 600;
            cursor: pointer;
        }

        button:disabled {
            color: var(--core-text-quiet);
            cursor: default;
        }

        core-icon {
            font-size: 20px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonSpinner, TranslatePipe],
})
export class CoreCommentsCommentsComponent {
    /** The kind of context that holds the item: "module", "user" ... */
    readonly contextLevel = input.required<string>();
    readonly instanceId = input.required<number>();
    /** Part of the site that owns the comments, such as "mod_data". */
    readonly component = input.required<string>();
    readonly itemId = input.required<number>();
    readonly area = input('');
    /** Title of the page with the comments. */
    readonly title = input<string>();
    readonly courseId = input<number>();
    readonly displaySpinner = input(true);
    /** Whether the count is being read. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites know it by this name
    readonly onLoading = output<boolean>();

    readonly commentsCount = signal('');
    readonly commentsLoaded = signal(false);
    readonly disabled = signal(false);
    readonly countError = computed(() => parseInt(this.commentsCount(), 10) < 0);

    private readonly comments = inject(CoreCommentsProvider);
    private readonly getNav = injectOpeningNav();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly screen = new CoreContentScreen(
        () => this.readCount(),
        ({ cacheKey }) => cacheKey === this.comments.getCommentsCacheKey(...this.getAddress()),
    );
    /** Changes with each read, so that the answer for another item, or an older one, is dropped. */
    private readNumber = 0;

    private readonly item = computed(() => ({
        contextLevel: this.contextLevel(),
        instanceId: this.instanceId(),
        component: this.component(),
        itemId: this.itemId(),
        area: this.area(),
    }));

    constructor() {
        this.disabled.set(this.comments.areCommentsDisabledInSite());
        effect(() => {
            this.item();
            untracked(() => void this.fetchData());
        });

        this.screen.on(CoreEventsProvider.SITE_UPDATED, () => this.checkDisabled(), this.siteId);
        this.screen.on(
            CoreCommentsProvider.REFRESH_COMMENTS_EVENT,
            (data) => this.isMine(data) && void this.doRefresh(),
            this.siteId,
        );
        this.screen.on(
            CoreCommentsProvider.COMMENTS_COUNT_CHANGED_EVENT,
            (data) => this.isMine(data) && this.changeCount(data.countChange),
            this.siteId,
        );
    }

    async fetchData(): Promise<void> {
        if (!this.disabled()) {
            this.commentsLoaded.set(false);
            this.onLoading.emit(true);
            await this.readCount();
        }
    }

    /** Reads the count anew, also from the site if what is stored is old. */
    doRefresh(): Promise<void> {
        return this.fetchData();
    }

    openComments(event?: Event): void {
        event?.preventDefault();
        event?.stopPropagation();
        if (this.disabled() || this.countError()) {
            return;
        }
        const { component, ...item } = this.item();
        const params = { ...item, componentName: component, title: this.title(), courseId: this.courseId() };
        void this.getNav()?.push('CoreCommentsViewerPage', params);
    }

    @CoreReads()
    private async readCount(): Promise<void> {
        const readNumber = ++this.readNumber;
        const count = await this.comments.getCommentsCount(...this.getAddress(), this.siteId);
        if (readNumber === this.readNumber && !this.screen.isGone) {
            this.commentsCount.set(count);
            this.commentsLoaded.set(true);
            this.onLoading.emit(false);
        }
    }

    private getAddress(): [string, number, string, number, string] {
        const { contextLevel, instanceId, component, itemId, area } = this.item();

        return [contextLevel, instanceId, component, itemId, area];
    }

    private isMine(data: CoreCommentsEventItem): boolean {
        return isAboutItem(data, this.item());
    }

    private changeCount(change: number): void {
        const count = this.commentsCount();
        if (count && !count.endsWith('+') && !this.countError()) {
            this.commentsCount.set(String(Math.max(0, Number(count) + change)));
        }
    }

    private checkDisabled(): void {
        const wasDisabled = this.disabled();
        this.disabled.set(this.comments.areCommentsDisabledInSite());
        if (wasDisabled && !this.disabled()) {
            void this.fetchData();
        }
    }
}
