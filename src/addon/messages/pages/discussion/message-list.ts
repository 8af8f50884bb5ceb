import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    input,
    NgZone,
    output,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { whenIdle } from '@singletons/idle';

import { AddonMessagesPlaceKeeper } from '../../classes/place-keeper';
import type { AddonMessagesRow, AddonMessagesShownMessage } from '../../classes/timeline';
import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesMessageComponent } from './message';

/** How many rows are made at once: enough for a large screen, few enough not to be felt. */
const SLICE = 16;
/** How near the end the newest message counts as seen, in pixels. */
const SEEN_DISTANCE = 40;

/** The messages of a conversation. It begins at the newest one, and stays there while others come. */
@Component({
    selector: 'addon-messages-message-list',
    templateUrl: './message-list.html',
    styleUrl: './message-list.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonMessagesMessageComponent, CoreFormatDatePipe, CoreIconComponent, CoreInfiniteLoadingComponent, TranslatePipe],
})
export class AddonMessagesMessageListComponent {
    readonly rows = input.required<readonly AddonMessagesRow[]>();
    readonly siteId = input.required<string>();
    readonly userId = input.required<number>();
    readonly members = input.required<ReadonlyMap<number, AddonMessagesMember>>();
    readonly isGroup = input(false);
    readonly canDelete = input(false);
    readonly canLoadMore = input(false);
    readonly loadMoreError = input(false);
    /** The first message that the user had not read when the conversation was opened. */
    readonly unreadFrom = input<number>();
    /** Asks for older messages. Whoever loads them calls the function when that is over. */
    readonly loadPrevious = output<() => void>();
    readonly delete = output<AddonMessagesShownMessage>();

    /** Messages of others below the view, which came while the user was reading older ones. */
    protected readonly hidden = signal<readonly string[]>([]);
    /** The first row that is drawn. Those before it are made while the page is idle. */
    private readonly first = signal<string | undefined>(undefined);
    private readonly start = computed(() => {
        const rows = this.rows();
        const index = rows.findIndex(({ message }) => message.key === this.first());

        return index < 0 ? Math.max(0, rows.length - SLICE) : index;
    });
    protected readonly drawn = computed(() => this.rows().slice(this.start()));
    protected readonly isWhole = computed(() => this.start() === 0);

    private readonly destroyRef = inject(DestroyRef);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
    private readonly zone = inject(NgZone);
    private readonly isAtEnd = signal(true);
    private keeper?: AddonMessagesPlaceKeeper;
    private newest?: string;

    constructor() {
        afterNextRender(() => void this.keepPlace());
        this.destroyRef.onDestroy(() => this.keeper?.stop());
        effect(() => {
            if (this.start() > 0) {
                void untracked(() => this.drawMore());
            }
        });
        effect(() => {
            const rows = this.rows();
            untracked(() => this.countHidden(rows));
        });
    }

    scrollToEnd(): void {
        this.keeper?.scrollToEnd();
        this.hidden.set([]);
    }

    protected isMine({ message }: AddonMessagesRow): boolean {
        return Number(message.useridfrom) === this.userId();
    }

    private async keepPlace(): Promise<void> {
        const scroller = await this.host.closest('ion-content')!.getScrollElement();
        if (!this.destroyRef.destroyed) {
            this.zone.runOutsideAngular(() => {
                // What stands below the messages counts too.
                const content = this.host.parentElement!;
                this.keeper = new AddonMessagesPlaceKeeper(scroller, content, this.list().nativeElement, (isAtEnd) =>
                    this.lookAround(scroller, isAtEnd),
                );
            });
        }
    }

    private async drawMore(): Promise<void> {
        const rows = this.rows();
        const next = rows[Math.max(0, this.start() - SLICE)].message.key;
        await whenIdle(100);
        this.first.set(next);
    }

    private countHidden(rows: readonly AddonMessagesRow[]): void {
        const known = rows.findLastIndex(({ message }) => message.key === this.newest);
        const added = this.isAtEnd() || known < 0 ? [] : rows.slice(known + 1).filter((row) => !this.isMine(row));
        this.newest = rows.findLast(({ message }) => !message.pending)?.message.key;
        if (added.length) {
            this.hidden.update((hidden) => [...hidden, ...added.map(({ message }) => message.key)]);
        }
    }

    /** Counts what came into view as seen. */
    private lookAround(scroller: HTMLElement, isAtEnd: boolean): void {
        this.isAtEnd.set(isAtEnd);
        const hidden = this.hidden();
        if (!hidden.length) {
            return;
        }
        const { scrollHeight, scrollTop, clientHeight } = scroller;
        const end = scroller.getBoundingClientRect().bottom;
        const isBelow = (key: string) => {
            const row = this.list().nativeElement.querySelector(`[data-key="${CSS.escape(key)}"]`);

            return !!row && row.getBoundingClientRect().bottom > end;
        };
        const left = scrollHeight - scrollTop - clientHeight < SEEN_DISTANCE ? [] : hidden.filter(isBelow);
        if (left.length < hidden.length) {
            this.zone.run(() => this.hidden.set(left));
        }
    }
}
