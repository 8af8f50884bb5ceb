import { computed, inject, Injectable, OnDestroy, signal } from '@angular/core';
import type { AbstractControl } from '@angular/forms';

import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreEditorDrafts } from '../providers/drafts';
import {
    ASIDE_SEPARATOR,
    CoreEditorExtraParams,
    CoreEditorOfflineProvider,
    isOlderThan,
    isSameText,
    joinAsides,
    turnOlder,
} from '../providers/editor-offline';

/** How often the user is told that their text is safe, in milliseconds. */
const DRAFT_AUTOSAVE_FREQUENCY = 30000;
/** How much of their writing may be lost when the app is killed, in milliseconds. A window that closes loses nothing. */
const STORE_TIME = 1000;
const RESTORE_MESSAGE_CLEAR_TIME = 6000;
const SAVE_MESSAGE_CLEAR_TIME = 2000;

const emptyTexts = ['', '<p></p>', '<p><br></p>', '<br>', '<p>&nbsp;</p>', '<p><br>&nbsp;</p>'];

/** What tells the drafts of an account apart. */
export interface CoreEditorDraftIdentity {
    contextLevel: string;
    contextInstanceId: number;
    elementId: string;
    extraParams?: CoreEditorExtraParams;
}

/** The editor whose text is kept. */
export interface CoreEditorDraftOwner {
    element: HTMLElement;
    /** Holds the text. */
    control: AbstractControl<string | null | undefined>;
    showDraft(text: string): void;
    /** Whether the user may write before the draft is there, and has. Then it is offered, and takes no place. */
    hasChanged?(): boolean;
    /** What the site has, if the text begins with something else. */
    start?: string;
    /** What stands between texts that were put aside one after the other, where they are no HTML. */
    separator?: string;
}

/** Keeps what is being written in one open editor, until its form is sent or given up. Failures say nothing and are tried again. */
@Injectable()
export class CoreEditorDraftKeeper implements OnDestroy {
    /** A text key: what became of the draft a moment ago. */
    readonly infoMessage = signal<string | undefined>(undefined);
    /** Whether the stored draft is being looked up. What is written meanwhile would be replaced by it. */
    readonly isRestoring = signal(false);

    /** What was written before the text changed on the site. */
    readonly aside = signal('');

    /** What stands on the site, as far as the draft knows. */
    private readonly original = signal<string | null | undefined>(undefined);
    /** Whether the text was begun before that. Saved, it would take the place of something newer. */
    readonly isOlder = computed(() => isOlderThan(this.original()));

    private readonly drafts = inject(CoreEditorDrafts);
    private readonly events = inject(CoreEventsProvider);
    private readonly store = inject(CoreEditorOfflineProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly pageInstance = `app_${Date.now()}`;

    private owner?: CoreEditorDraftOwner;
    private identity?: CoreEditorDraftIdentity;
    private lastDraft?: string | null;
    private saving: Promise<unknown> = Promise.resolve();
    private wasRestored = false;
    /** Whether the form was sent or given up, and nothing was written since. */
    private isFinished = false;
    /** Whether it was given up, and not sent: a form below another page may still stand. */
    private isGivenUp = false;
    private hasNews = false;
    /** Counts look-ups: another text of the site asks anew. */
    private lastRestore = 0;
    private formObserver?: CoreEventObserver;
    private withdraw?: () => void;
    private newsTimer?: ReturnType<typeof setInterval>;
    private storeTimer?: ReturnType<typeof setTimeout>;
    private messageTimer?: ReturnType<typeof setTimeout>;

    /** Completes when the stored draft has been looked up. */
    async start(identity: CoreEditorDraftIdentity, owner: CoreEditorDraftOwner): Promise<void> {
        this.identity = identity;
        this.owner = owner;
        this.lastDraft = owner.start ?? owner.control.value;
        this.original.set(this.lastDraft);
        const restoring = this.restoreDraft();
        this.withdraw = this.drafts.add(this);
        this.newsTimer = setInterval(() => void this.tellNews(), DRAFT_AUTOSAVE_FREQUENCY);
        document.addEventListener('visibilitychange', this.save);
        // Two windows may stand side by side, and the other one take over what is stored.
        window.addEventListener('blur', this.save);
        this.formObserver = this.events.on(
            CoreEventsProvider.FORM_ACTION,
            ({ action, form }) => {
                // Nobody gives up a draft that they have not seen yet.
                if (this.isIn(form) && !(action === 'cancel' && this.isRestoring())) {
                    void this.deleteDraft(action === 'cancel');
                    // Also in a field that has no draft.
                    form!.addEventListener('input', () => this.takeUp(), { once: true });
                }
            },
            this.siteId,
        );
        await restoring;
    }

    ngOnDestroy(): void {
        this.isGivenUp = false;
        this.formObserver?.off();
        this.withdraw?.();
        document.removeEventListener('visibilitychange', this.save);
        window.removeEventListener('blur', this.save);
        clearInterval(this.newsTimer);
        this.stopTimer();
        clearTimeout(this.messageTimer);
        void this.save();
        this.lastRestore++;
    }

    /** Completes when what is stored is as the editor has it, or left it. */
    async settled(): Promise<void> {
        await this.saving;
    }

    isIn(form: HTMLFormElement | undefined): boolean {
        return !!form && form === this.getForm();
    }

    getForm(): HTMLFormElement | null | undefined {
        return this.owner?.element.closest('form');
    }

    /** Tells the draft from all others, also from those of other accounts. */
    getName(): string {
        return JSON.stringify([this.siteId, this.getKey()]);
    }

    getText(): string {
        return this.owner?.control.value ?? '';
    }

    keeps(control: AbstractControl): boolean {
        return control === this.owner?.control;
    }

    /** The user has changed the text. */
    textChanged(): void {
        this.drafts.takeUpForm(this.getForm());
        this.isFinished = false;
        this.storeTimer ??= setTimeout(() => {
            this.storeTimer = undefined;
            void this.save();
        }, STORE_TIME);
    }

    /** The user goes on with a form that they had given up. What stands here belongs to it again, also if it stays as it is. */
    takeUp(): void {
        if (this.isGivenUp) {
            this.isGivenUp = this.isFinished = false;
            this.lastDraft = this.original();
            void this.save();
        }
    }

    /** Leaves the text to who sends it. Nothing is kept here meanwhile, unless it comes back. */
    async handOver(): Promise<CoreOutboxDraft> {
        const { contextLevel, contextInstanceId, elementId, extraParams } = this.identity!;
        this.stopTimer();
        this.isFinished = true;
        this.isGivenUp = false;
        await this.saving;

        return {
            removal: [this.store.getRemoval(contextLevel, contextInstanceId, elementId, extraParams)],
            restore: async () => {
                this.isFinished = false;
                this.lastDraft = undefined;
                await this.save();
            },
        };
    }

    /**
     * The screen has set another text. Answers whether it takes the place of the draft, which goes on if it began with this very text.
     *
     * @param previous What stood there before.
     */
    replacesDraft(text: string | null, previous?: string | null): boolean {
        if (!this.identity) {
            return true;
        }
        const isBegun = !this.isFinished && !!previous?.trim() && !isSameText(previous, this.original());
        if (this.wasRestored && isSameText(text, this.original())) {
            return false;
        }
        if (isBegun && text?.trim() && !isSameText(previous, text)) {
            void this.putAside(previous!);
        }

        this.original.set(text);
        this.infoMessage.set(undefined);
        if (this.isRestoring()) {
            this.lastDraft = text;
            void this.restoreDraft();
        } else if (!this.isFinished) {
            // From now on the draft is one of this text.
            void this.save();
        }

        return true;
    }

    /** Has the user write on in what was put aside. What stood there instead is offered in its place. */
    async takeAside(): Promise<void> {
        const aside = this.aside();
        this.aside.set(this.owner!.control.value ?? '');
        this.original.update(turnOlder);
        this.owner!.showDraft(aside);
        this.textChanged();
        if (!(await this.save())) {
            // It still stands where it was.
            return;
        }
        // The site has its own text.
        await this.storeAside(isSameText(this.aside(), this.original()) ? '' : this.aside());
    }

    async forgetAside(): Promise<void> {
        this.aside.set('');
        await this.storeAside('');
    }

    private async putAside(text: string): Promise<void> {
        const earlier = this.aside();
        const all = joinAsides(earlier, text);
        this.showAside(all);
        await this.storeAside(all);
    }

    private showAside(text: string): void {
        const { separator } = this.owner!;
        this.aside.set(separator ? text.replaceAll(ASIDE_SEPARATOR, separator) : text);
    }

    private async storeAside(text: string): Promise<void> {
        await this.utils.ignoreErrors(this.store.setAside(this.getKey(), text, this.siteId));
    }

    private getKey() {
        const { contextLevel, contextInstanceId, elementId, extraParams } = this.identity!;

        return this.store.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams);
    }

    private stopTimer(): void {
        clearTimeout(this.storeTimer);
        this.storeTimer = undefined;
    }

    private restoreDraft(): Promise<void> {
        const restoring = this.bringBack();
        this.drafts.noteReturn(this.owner!.element, restoring);

        return restoring;
    }

    private async bringBack(): Promise<void> {
        const restore = ++this.lastRestore;
        this.isRestoring.set(true);
        const { contextLevel, contextInstanceId, elementId, extraParams } = this.identity!;
        const draft = await this.utils.ignoreErrors(
            this.store.resumeDraft(
                contextLevel,
                contextInstanceId,
                elementId,
                extraParams,
                this.pageInstance,
                this.original(),
                this.siteId,
            ),
        );
        const aside = (await this.utils.ignoreErrors(this.store.getAside(this.getKey(), this.siteId))) ?? '';
        if (restore !== this.lastRestore) {
            return;
        }

        const owner = this.owner!;
        this.showAside(aside);
        const text = draft?.drafttext ?? '';
        const isNews = !emptyTexts.includes(text) && !isSame(text, owner.control.value);
        if (!emptyTexts.includes(text)) {
            this.lastDraft = text;
        }
        if (owner.hasChanged?.()) {
            if (isNews) {
                await this.putAside(text);
            }
            this.isRestoring.set(false);
            await this.save();

            return;
        }

        this.isRestoring.set(false);
        if (isNews) {
            this.wasRestored = true;
            this.original.set(draft!.originalcontent);
            if (this.isOlder() && !aside) {
                this.showAside(owner.control.value ?? '');
            }
            owner.showDraft(text);
            if (!isSame(text, this.original())) {
                this.showMessage('core.editor.textrecovered', RESTORE_MESSAGE_CLEAR_TIME);
            }
        }
    }

    /** Stores the text if it has changed. Gives whether nothing went wrong. */
    readonly save = async (): Promise<boolean> => {
        const storing = this.storeText();
        this.saving = Promise.all([this.saving, storing]);

        return storing;
    };

    private async storeText(): Promise<boolean> {
        const text = this.owner?.control.value;
        if (!this.identity || this.isFinished || this.isRestoring() || isSame(text, this.lastDraft)) {
            return true;
        }

        const { contextLevel, contextInstanceId, elementId, extraParams } = this.identity;
        const previous = this.lastDraft;
        this.lastDraft = text;
        try {
            await this.store.saveDraft(
                contextLevel,
                contextInstanceId,
                elementId,
                extraParams,
                this.pageInstance,
                text,
                this.original(),
                this.siteId,
            );
            this.hasNews = true;

            return true;
        } catch {
            this.lastDraft = previous;

            return false;
        }
    }

    private async tellNews(): Promise<void> {
        await this.save();
        if (this.hasNews) {
            this.hasNews = false;
            this.showMessage('core.editor.autosavesucceeded', SAVE_MESSAGE_CLEAR_TIME);
        }
    }

    private async deleteDraft(isGivenUp: boolean): Promise<void> {
        this.stopTimer();
        this.lastRestore++;
        this.isRestoring.set(false);
        this.isFinished = true;
        this.isGivenUp = isGivenUp;
        this.wasRestored = false;
        this.lastDraft = this.owner!.control.value;
        if (!isGivenUp) {
            // Whoever goes on writing starts from here.
            this.original.set(this.lastDraft);
        }
        const { contextLevel, contextInstanceId, elementId, extraParams } = this.identity!;
        const deletion = this.utils.ignoreErrors(
            this.store.deleteDraft(contextLevel, contextInstanceId, elementId, extraParams, this.siteId),
        );
        this.saving = Promise.all([this.saving, deletion]);
        await deletion;
    }

    private showMessage(key: string, time: number): void {
        clearTimeout(this.messageTimer);
        this.infoMessage.set(key);
        this.messageTimer = setTimeout(() => this.infoMessage.set(undefined), time);
    }
}

/** An empty text is as good as none, and drafts are stored without blanks around them. */
function isSame(one?: string | null, other?: string | null): boolean {
    return (one?.trim() ?? '') === (other?.trim() ?? '');
}
