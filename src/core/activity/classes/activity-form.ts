import { ChangeDetectorRef, computed, DestroyRef, inject, signal } from '@angular/core';
import { AbstractControl, FormArray, FormGroup } from '@angular/forms';

import { ACTIVITY_WRITTEN_EVENT, CoreCourseActivitySender } from '../providers/activity-sender';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreEditorChanges, CoreEditorChoicesDraft, findChoices, findValidChoices } from '@core/editor/classes/choices-draft';
import type { CoreEditorDraftIdentity } from '@core/editor/classes/draft-keeper';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CHOICES_ID } from '@core/editor/providers/editor-offline';
import { CoreAttachment, CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreModalRef } from '@navigation/modals';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import type { CorePageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxDraft, CoreOutboxEditing } from '@providers/sync/outbox';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFormRef } from '@providers/utils/dom-types';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseShownWork } from './shown-work';

/** What a form is made of. */
export interface CoreCourseActivityFormOptions<Row extends object> {
    /** Holds what is written. */
    control: AbstractControl;
    /** `viewChild<ElementRef<HTMLFormElement>>('formElement')` */
    element: () => CoreFormRef;
    /** Where it waits to be sent. */
    outbox: {
        edit(row: Row, siteId: string, isShown?: boolean): CoreOutboxEditing<Row>;
        submit(row: Row, siteId?: string, isWaiting?: () => boolean, draft?: CoreOutboxDraft): Promise<{ sent: boolean }>;
    };
    /** For rows that bring files: their `CoreOutboxFiles`. */
    outboxFiles?: {
        read(row: Row, siteId: string): Promise<CoreAttachment[]>;
        store(row: Omit<Row, 'files'>, files: CoreAttachment[], siteId: string): Promise<Row>;
    };
    /**
     * Called when the site has refused it: something may have changed there since the form was opened. Whoever has been told that may
     * save all the same, so the form takes the site's present version for its ground.
     */
    takeCurrent?(): Promise<unknown>;
    /** Which controls of the group `control` hold what is chosen beside the texts, and what tells their draft from others. */
    choices?: { names: readonly string[]; getDraft(): Omit<CoreEditorDraftIdentity, 'elementId'> };
    /** Whether anything has changed that is not in `control`, and of which no draft is kept. */
    hasOtherChanges?(): boolean;
    /** Whether something else asks about it before people leave. */
    isPart?(): boolean;
}

/** The activity that something is written for. */
export interface CoreCourseActivityFormPlace {
    module: Pick<CoreCourseModuleData, 'id' | 'modname' | 'completiondata'>;
    courseId: number;
    /** Key of the text that is shown when the site refuses it without a word. */
    errorMessage: string;
    /** Tells the other screens. By default they hear that something was written for the module. */
    announce?(isSent: boolean): void;
    /** Whether the page stays open. The form is over all the same. */
    stays?: boolean;
}

/**
 * The life of a form on a page of its own, in which something is written for an activity. What waits is not sent while it is changed
 * here, leaving asks, and what is sent takes its drafts and files along. What the site refuses stays in the form. To be made in a field
 * of the page.
 */
export class CoreCourseActivityForm<Row extends object> implements CorePageState {
    readonly isLoaded = signal(false);
    /** For `<core-attachments [files]="...">`, which changes the list. Files that the site has are added in `fill`. */
    readonly files: CoreAttachment[] = [];
    readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly events = inject(CoreEventsProvider);
    private readonly modal = inject(CoreModalRef, { optional: true });
    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    private readonly screen = new CoreContentScreen((tellAge) => tellAge());
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly unsaved = new CoreUnsavedForm({
        element: () => this.options.element(),
        hasChanged: () => this.hasChanges(),
        close: () => this.leave(true),
        isPart: () => !!this.options.isPart?.(),
        // Files tell it themselves.
        isUnkept: () => this.hasChanged((control) => !this.drafts.keeps(control) && !this.getChoices().includes(control)),
    });
    private readonly choicesDraft = new CoreEditorChoicesDraft<CoreEditorChanges>({
        read: () => {
            const controls = this.getChoices();
            const now = this.options.choices!.names.map((name, index) => [name, controls[index].value]);

            return findChoices(Object.fromEntries(now), this.original?.value as Record<string, unknown>);
        },
        show: (choices) => {
            this.options.control.patchValue(findValidChoices(choices, this.original?.value as Record<string, unknown>));
            // The page may draw them itself.
            this.changeDetector.markForCheck();
        },
    });
    readonly loadError = this.screen.loadError.asReadonly();
    readonly isSaving = this.unsaved.isOnItsWay.asReadonly();

    /** Whether the form is filled. An editor that is there earlier would take its draft for what the site has. */
    readonly isReady = computed(() => this.isLoaded() && !this.loadError());

    private waiting?: Row;
    private fill: (row?: Row) => unknown = () => undefined;
    private readonly work: CoreCourseShownWork<Row>;
    /** What counts as unchanged. */
    private original?: { value: unknown; files: CoreAttachment[] };

    constructor(private readonly options: CoreCourseActivityFormOptions<Row>) {
        this.work = new CoreCourseShownWork(options.outbox, () => this.load());
        inject(DestroyRef).onDestroy(() => this.uploader.clearTmpFiles(this.files));
        const { choices } = options;
        if (choices) {
            this.choicesDraft.followDrawn(
                () => this.isReady() && options.element(),
                () => ({ ...choices.getDraft(), elementId: CHOICES_ID }),
            );
        }
    }

    /** Completes when all that was begun before is back. To be awaited before the form is read in order to be sent. */
    allBack(): Promise<void> {
        return this.drafts.allBack(this.options.element());
    }

    /**
     * Loads the form. If what waits was sent meanwhile, there is nothing to change, and the page closes.
     *
     * @param waiting The row that is to be changed; nothing to write something new.
     * @param fill Fills the form with that row, or with what the site has, and loads what else the page needs.
     */
    open(waiting: Row | undefined, fill: (row?: Row) => unknown): Promise<void> {
        this.waiting = waiting;
        this.fill = fill;

        return this.load();
    }

    @CoreReads()
    async load(): Promise<void> {
        try {
            let row: Row | undefined;
            if (this.waiting) {
                row = await this.work.open(this.waiting);
                if (!row) {
                    this.waiting = undefined;
                    this.unsaved.overtaken();
                    return await this.leave(true);
                }
            }
            const files = row && (await this.options.outboxFiles?.read(row, this.siteId));
            this.files.splice(0, this.files.length, ...(files ?? []));
            await this.fill(row);
            this.original = { value: this.options.control.getRawValue(), files: [...this.files] };
            this.unsaved.reopened();
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.errorloadingcontent');
        }
        this.isLoaded.set(true);
    }

    /** Whether anything is not as it was when the form opened. */
    hasChanges(): boolean {
        return this.hasChanged() || (!!this.original && this.uploader.areFileListDifferent(this.files, this.original.files));
    }

    /**
     * Sends a row with the files of the form, or keeps it for later, and closes the page. If the site refuses it, the form stays. Gives
     * whether it was done.
     */
    async send(row: Omit<Row, 'files'>, place: CoreCourseActivityFormPlace): Promise<boolean> {
        const { outbox, outboxFiles } = this.options;
        if (this.waiting && !(await this.work.keepBack())) {
            return false;
        }
        let complete = row as Row;
        return this.sendBy(async (draft) => {
            complete = (await outboxFiles?.store(row, this.files, this.siteId)) ?? complete;
            try {
                const { sent } = await outbox.submit(complete, this.siteId, undefined, draft);
                // Where the page stays nothing holds it back, and what is saved next takes its place.
                this.waiting = sent || place.stays ? undefined : complete;

                return sent;
            } catch (error) {
                if (!this.screen.isGone) {
                    // Its files are still shown here, and go with the row once nobody edits it.
                    this.work.hold(complete);
                }
                throw error;
            }
        }, place);
    }

    /**
     * The same for work that takes another way to the site, or needs no more than a connection.
     *
     * @param send Gives whether the site has it; it is kept for later if not.
     */
    async sendBy(
        send: (draft: CoreOutboxDraft) => Promise<boolean>,
        { module, courseId, errorMessage, announce, stays }: CoreCourseActivityFormPlace,
    ): Promise<boolean> {
        const work = {
            confirm: () => this.drafts.confirmOlder(this.options.element()),
            send: async () => {
                try {
                    const isSent = await this.unsaved.send(() => this.drafts.sendForm(this.options.element(), send));
                    this.unsaved.saved(isSent);

                    return isSent;
                } catch (error) {
                    this.unsaved.refused();
                    if (this.utils.isWebServiceError(error)) {
                        await this.options.takeCurrent?.().catch(() => undefined);
                        // The files change within their list.
                        this.changeDetector.markForCheck();
                    }
                    throw error;
                }
            },
            showResult: async (isSent: boolean) => {
                if (announce) {
                    announce(isSent);
                } else {
                    this.events.trigger(ACTIVITY_WRITTEN_EVENT, { cmId: module.id, isSent }, this.siteId);
                }
                if (!stays) {
                    await this.leave(isSent);
                }
            },
            errorMessage,
        };

        return this.sender.send(work, module, courseId, this.siteId);
    }

    /** Closes the page, wherever it stands. While somebody writes in another form there it stays, and this one begins anew. */
    private async leave(isSent: boolean): Promise<void> {
        this.work.end();
        if (this.screen.isGone) {
            return;
        }
        if (await this.unsaved.hasBegunBeside()) {
            this.domUtils.showToast(isSent ? 'core.done' : 'core.datastoredoffline', true);
            // What was just kept may still be on its way to a silent site. That holds up this form alone.
            this.isLoaded.set(false);
            void this.load();

            return;
        }
        if (!this.modal) {
            await this.nav.close(this.page);
        } else if (!(await this.nav.leave(this.page))) {
            await this.modal.dismiss(isSent);
        }
    }

    private getChoices(): AbstractControl[] {
        return (this.options.choices?.names ?? []).map((name) => this.options.control.get(name)!);
    }

    /** @param counts Which controls to look at. */
    private hasChanged(counts: (control: AbstractControl) => boolean = () => true): boolean {
        const { original } = this;

        return !!original && (!!this.options.hasOtherChanges?.() || isChanged(this.options.control, original.value, counts));
    }
}

function isChanged(control: AbstractControl, original: unknown, counts: (control: AbstractControl) => boolean): boolean {
    if (control instanceof FormGroup || control instanceof FormArray) {
        const values = original as Record<string, unknown>;

        return Object.entries<AbstractControl>(control.controls).some(([name, child]) => isChanged(child, values[name], counts));
    }

    // An editor that was emptied holds null.
    return counts(control) && JSON.stringify(control.value ?? '') !== JSON.stringify(original ?? '');
}
