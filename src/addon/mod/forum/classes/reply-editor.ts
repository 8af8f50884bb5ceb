import { afterNextRender, computed, DestroyRef, ElementRef, inject, Injector, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { announce } from '@singletons/announce';
import { onceLaidOut } from '@singletons/once-laid-out';

import type { AddonModForumWritingComponent } from '../components/writing/writing';
import { AddonModForumHelperProvider, AddonModForumWriting } from '../providers/forum-helper';
import { AddonModForumOfflineProvider, AddonModForumOfflineReplyEntry } from '../providers/forum-offline';
import { AddonModForumSyncProvider } from '../providers/forum-sync';
import type { AddonModForumData, AddonModForumPost } from '../providers/records';

/** The one reply that is being written. */
export interface AddonModForumReply {
    /** The post that is answered. */
    to: AddonModForumPost;
    start: AddonModForumWriting;
    /** Set when a reply that waits is changed. */
    waiting?: AddonModForumOfflineReplyEntry;
}

/** The page of a discussion, as far as its reply has to do with it. */
export interface AddonModForumReplyPage {
    discussionId(): number;
    forum(): AddonModForumData | undefined;
    posts(): AddonModForumPost[];
    /** The form, while it is open. */
    writing(): AddonModForumWritingComponent | undefined;
    load(): Promise<void>;
    /** Reads the posts anew from the site. */
    refresh(): Promise<void>;
    /** Tells the other screens of the forum. */
    announce(): void;
}

/** The one reply that is written among the posts of a discussion. To be made in a field of its page. */
export class AddonModForumReplyEditor {
    readonly reply = signal<AddonModForumReply | undefined>(undefined);
    readonly isPrivate = signal(false);
    /** Who may read it is kept together with what was written. */
    readonly choices = {
        start: { isPrivate: false },
        read: () => ({ isPrivate: this.isPrivate() }),
        show: ({ isPrivate }: { isPrivate?: boolean }) => this.isPrivate.set(!!isPrivate),
    };

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly helper = inject(AddonModForumHelperProvider);
    private readonly injector = inject(Injector);
    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly sync = inject(AddonModForumSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    /** Keeps a waiting reply from being sent while it is changed. */
    private editing?: CoreSyncEditing;
    private stopWaiting?: () => void;

    private readonly firstPostId = computed(() => Math.min(...this.page.posts().flatMap(({ id }) => (id > 0 ? [id] : []))));

    /** People write one reply at a time in a discussion, wherever it stands: its draft is that of an answer to the first post. */
    readonly draft = computed(() => {
        const { waiting } = this.reply() ?? {};

        return waiting ? { edit: waiting.timecreated } : { reply: this.firstPostId() };
    });

    constructor(private readonly page: AddonModForumReplyPage) {
        inject(DestroyRef).onDestroy(() => this.stopWaiting?.());
    }

    /** Whether the form belongs below a post, or in place of one that waits. */
    standsAt({ id }: AddonModForumPost): boolean {
        const reply = this.reply();

        return !!reply && id === (reply.waiting ? -reply.waiting.timecreated : reply.to.id);
    }

    /** Brings the form into view after its post was moved. */
    reveal(): void {
        if (this.reply()) {
            this.scrollTo('addon-mod-forum-writing', { block: 'nearest' });
        }
    }

    /** Opens the form below a post. One that is open moves there with all that was begun in it. */
    async start(to: AddonModForumPost): Promise<void> {
        const open = this.reply();
        if (open?.to.id === to.id && !open.waiting) {
            return;
        }
        if (open?.waiting && !(await this.end())) {
            return;
        }
        this.reply.set({ to, start: { subject: this.getReplySubject(to), message: '', files: [] } });
        this.showForm();
    }

    /** Sends it, or keeps it for later. If the site refuses it, the form stays as it is. */
    async send(): Promise<void> {
        const [reply, form, forum] = [this.reply(), this.page.writing(), this.page.forum()];
        const writing = await form?.getComplete();
        if (!reply || !form || !forum || !writing) {
            return;
        }
        const content = { ...writing, isPrivate: this.isPrivate() };
        const target = { id: Number(reply.to.id), discussionid: this.page.discussionId() };
        await form.send({
            send: (draft) => this.helper.reply(forum, target, { ...content, draft }, this.siteId, reply.waiting?.timecreated),
            showResult: async (isSent) => {
                this.closeForm();
                announce(this.translate.instant(isSent ? 'core.done' : 'core.datastoredoffline'));
                const known = new Set(this.page.posts().map(({ id }) => id));
                await this.page.load();
                this.showPost(this.page.posts().find(({ id }) => !known.has(id)));
                this.page.announce();
            },
            errorMessage: 'addon.mod_forum.couldnotadd',
        });
    }

    /** Closes the form. If something would be lost, the user decides; gives whether it is closed. */
    async end(): Promise<boolean> {
        const form = this.page.writing();
        if (!this.reply() || !form) {
            return true;
        }
        if (!(await form.canLeave())) {
            return false;
        }
        this.closeForm();

        return true;
    }

    /** Puts a reply that waits into the form. */
    async editWaiting(post: AddonModForumPost): Promise<void> {
        if (!(await this.end())) {
            return;
        }
        try {
            const row = await this.takeWaiting(post);
            const to = this.page.posts().find(({ id }) => Number(id) === Number(post.parentid));
            if (!row || !to) {
                // It was sent meanwhile.
                this.endEditing();
                await this.page.refresh();

                return;
            }
            const files = await this.offline.files.read(row, this.siteId);
            this.isPrivate.set(!!row.options.private);
            this.reply.set({ to, waiting: row, start: { subject: row.subject, message: row.message, files } });
            this.showForm();
        } catch (error) {
            this.screen.showError(error, 'core.unexpectederror');
        } finally {
            this.letWaitingGo();
        }
    }

    /** Takes back a reply that waits. */
    async discardWaiting(post: AddonModForumPost): Promise<void> {
        try {
            await this.domUtils.showDeleteConfirm('addon.mod_forum.deletesure');
            const row = await this.takeWaiting(post);
            try {
                await this.sync.replies.discard(row, this.siteId);
            } finally {
                await this.page.load();
                this.page.announce();
            }
        } catch (error) {
            this.screen.showError(error, 'core.unexpectederror');
        } finally {
            this.letWaitingGo();
        }
    }

    private getReplySubject({ replysubject, subject }: AddonModForumPost): string {
        const re: string = this.translate.instant('addon.mod_forum.re');

        return this.textUtils.decodeHTMLEntities(
            replysubject || (subject.startsWith('Re: ') || subject.startsWith(re) ? subject : `${re} ${subject}`),
        );
    }

    closeForm(): void {
        this.reply.set(undefined);
        this.isPrivate.set(false);
        this.endEditing();
    }

    private endEditing(): void {
        this.editing?.end();
        this.editing = undefined;
    }

    private showForm(): void {
        this.whenDrawn(() => {
            this.element.querySelector('addon-mod-forum-writing')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
            this.page.writing()?.focus();
        });
    }

    /** Brings the user's new post into view, which may stand far below the one that it answers. */
    private showPost(post?: AddonModForumPost): void {
        if (post) {
            this.scrollTo(`[id="addon-mod-forum-post-${post.id}"]`, { block: 'center', behavior: 'smooth' });
        }
    }

    /** Waits for a row that its list has not drawn yet. */
    private scrollTo(selector: string, options: ScrollIntoViewOptions): void {
        this.whenDrawn(() => {
            const list = this.element.querySelector<HTMLElement>('core-long-list');
            this.stopWaiting?.();
            this.stopWaiting = list ? onceLaidOut(list, selector, (found) => found.scrollIntoView(options)) : undefined;
        });
    }

    private whenDrawn(action: () => void): void {
        afterNextRender({ read: action }, { injector: this.injector });
    }

    /** Takes a reply that waits, once it is not on its way to the site any more. Gives nothing if the site has it by then. */
    private async takeWaiting({ id }: AddonModForumPost): Promise<AddonModForumOfflineReplyEntry | undefined> {
        const itemId = this.sync.getDiscussionSyncId(this.page.discussionId());
        this.editing ??= this.screen.hold(() => this.sync.startEditing(itemId, this.siteId));
        // Whoever began another reply meanwhile would lose it.
        const loading = this.domUtils.showModalLoading();
        try {
            await this.sync.waitUntilReady(this.editing, this.siteId);
            const rows = await this.offline.getDiscussionReplies(this.page.discussionId(), this.siteId);

            return rows.find(({ timecreated }) => timecreated === -id);
        } finally {
            await loading.dismiss();
        }
    }

    /** Has what waits sent again, unless it stands in the form. */
    private letWaitingGo(): void {
        if (!this.reply()?.waiting) {
            this.endEditing();
        }
    }
}
