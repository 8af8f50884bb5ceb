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
    linkedSignal,
    output,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { type CoreRowBlock, CoreRowBlockDirective, followRows } from '@components/long-list/row-blocks';
import { announce } from '@singletons/announce';
import { whenIdle } from '@singletons/idle';

import { AddonMessagesPlaceKeeper } from '../../classes/place-keeper';
import type { AddonMessagesRow, AddonMessagesShownMessage } from '../../classes/timeline';
import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesBlockComponent } from './message-block';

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
    imports: [AddonMessagesBlockComponent, CoreIconComponent, CoreInfiniteLoadingComponent, CoreRowBlockDirective, TranslatePipe],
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
    /** Place of the first row that is drawn. Those before it are made while the page is idle. */
    private readonly start = linkedSignal<readonly AddonMessagesRow[], number>({
        source: () => this.rows(),
        computation: (rows, previous) => {
            const first = previous?.source[previous.value]?.message.key;
            const place = rows.findIndex(({ message }) => message.key === first);
            if (place < 0) {
                return Math.max(0, rows.length - SLICE);
            }

            // The row that was the first loses its date to older ones. At the very top only rows above it can make good for that.
            return place > previous!.value ? Math.max(0, place - SLICE) : place;
        },
    });
    private readonly allBlocks = followRows(
        () => this.rows(),
        ({ message }) => message.key,
    );
    protected readonly blocks = computed(() => {
        let left = this.start();

        return this.allBlocks().flatMap((block) => {
            const { id, rows } = block;
            const skipped = Math.min(left, rows.length);
            left -= skipped;

            return skipped === rows.length ? [] : skipped ? { id, rows: rows.slice(skipped) } : block;
        });
    });
    protected readonly isWhole = computed(() => this.start() === 0);

    private readonly destroyRef = inject(DestroyRef);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
    private readonly translate = inject(TranslateService);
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

    /** The first row loses its date and the name above it to older ones. */
    protected describeHeight({ rows }: CoreRowBlock<AddonMessagesRow>): string {
        return [rows.length, rows[0].showDate, rows[0].showUserData].join();
    }

    private async keepPlace(): Promise<void> {
        const scroller = await this.host.closest('ion-content')!.getScrollElement();
        if (!this.destroyRef.destroyed) {
            // What stands below the messages counts too.
            const content = this.host.parentElement!;
            this.keeper = new AddonMessagesPlaceKeeper(scroller, content, this.list().nativeElement, (isAtEnd) =>
                this.lookAround(scroller, isAtEnd),
            );
        }
    }

    private async drawMore(): Promise<void> {
        await whenIdle(100);
        this.start.update((start) => Math.max(0, start - SLICE));
    }

    private countHidden(rows: readonly AddonMessagesRow[]): void {
        const known = rows.findLastIndex(({ message }) => message.key === this.newest);
        const added = known < 0 ? [] : rows.slice(known + 1).filter((row) => !this.isMine(row));
        this.newest = rows.findLast(({ message }) => !message.pending)?.message.key;
        if (added.length) {
            announce(this.translate.instant('addon.messages.newmessagescount', { $a: added.length }));
        }
        if (added.length && !this.isAtEnd()) {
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
            this.hidden.set(left);
        }
    }
}
