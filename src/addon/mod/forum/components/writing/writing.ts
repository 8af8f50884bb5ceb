import {
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
    ElementRef,
    inject,
    input,
    OnChanges,
    OnInit,
    output,
    SimpleChanges,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseActivitySender, CoreCourseActivityWork } from '@core/activity/providers/activity-sender';
import { CoreEditorChoicesDraft, CoreEditorChoicesDraftOptions } from '@core/editor/classes/choices-draft';
import { CoreEditorComponentsModule, CoreEditorRichTextEditorComponent } from '@core/editor/components/components.module';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CHOICES_ID } from '@core/editor/providers/editor-offline';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreAttachment, CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumWriting } from '../../providers/forum-helper';
import { AddonModForumData } from '../../providers/records';

/** Id of the subject's draft. */
const SUBJECT_ID = 'id_subject';

/** What is chosen beside the text: for whom it is. */
export interface AddonModForumChoices extends CoreEditorChoicesDraftOptions<object> {
    /** What is chosen in an untouched form. */
    start: object;
}

/** How it gets to the site, or waits for that. */
export interface AddonModForumWritingWay extends Pick<CoreCourseActivityWork, 'errorMessage' | 'showResult'> {
    /** Gives whether the site has it. */
    send(draft: CoreOutboxDraft): Promise<boolean>;
}

/** What somebody writes in a forum: a subject, a message and files. What stands inside the element belongs to the form as well. */
@Component({
    selector: 'addon-mod-forum-writing',
    template: `
        <form #formElement [formGroup]="form" (submit)="$event.preventDefault()">
            <div class="core-field">
                <label [for]="subjectId">{{ 'addon.mod_forum.subject' | translate }}</label>
                <input
                    [id]="subjectId"
                    type="text"
                    dir="auto"
                    maxlength="255"
                    formControlName="subject"
                    [core-field-draft]="{
                        contextLevel: 'module',
                        contextInstanceId: forum().cmid,
                        elementId: SUBJECT_ID,
                        extraParams: draft(),
                        start: start().subject,
                    }"
                />
            </div>
            <div class="core-field">
                <span class="core-field-label">{{ 'addon.mod_forum.message' | translate }}</span>
                <core-rich-text-editor
                    [control]="form.controls.message"
                    [placeholder]="placeholder() | translate"
                    [name]="'mod_forum_' + subjectId"
                    [component]="component"
                    [componentId]="forum().cmid"
                    contextLevel="module"
                    [contextInstanceId]="forum().cmid"
                    elementId="message"
                    [draftExtraParams]="draft()"
                />
            </div>
            @if (canAttach() && forum().maxattachments) {
                <core-attachments
                    [files]="files"
                    [maxSize]="forum().maxbytes"
                    [maxSubmissions]="forum().maxattachments"
                    [component]="component"
                    [componentId]="forum().cmid"
                    [allowOffline]="allowOffline()"
                    [draft]="{ contextLevel: 'module', contextInstanceId: forum().cmid, extraParams: draft() }"
                />
            }
            <ng-content />
        </form>
    `,
    styles: `
        form {
            display: grid;
            grid-template-columns: minmax(0, 1fr);
            gap: var(--core-space-4);
        }

        core-attachments {
            margin-inline: calc(-1 * var(--core-space-4));
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAttachmentsComponent, CoreEditorComponentsModule, ReactiveFormsModule, TranslatePipe],
})
export class AddonModForumWritingComponent implements OnChanges, OnInit, AfterViewInit {
    readonly forum = input.required<AddonModForumData>();
    /** What counts as unchanged. */
    readonly start = input.required<AddonModForumWriting>();
    /** Tells its draft from others. */
    readonly draft = input.required<Record<string, unknown>>();
    readonly choices = input<AddonModForumChoices>();
    readonly placeholder = input('addon.mod_forum.replyplaceholder');
    readonly canAttach = input(true);
    readonly allowOffline = input(true);
    /** All that stands here went from another form with the same draft. */
    readonly sentElsewhere = output();

    protected readonly component = AddonModForumProvider.COMPONENT;
    protected readonly SUBJECT_ID = SUBJECT_ID;
    protected readonly form = new FormGroup({
        subject: new FormControl('', { nonNullable: true }),
        message: new FormControl<string | null>(''),
    });
    /** A form below another page is still there. */
    protected readonly subjectId = `subject_${inject(CoreUtilsProvider).getUniqueId('AddonModForumWritingComponent')}`;
    protected files: CoreAttachment[] = [];

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    private readonly editor = viewChild.required(CoreEditorRichTextEditorComponent);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly unsaved = new CoreUnsavedForm({
        element: this.formElement,
        hasChanged: () => this.hasChanged(),
        close: () => this.sentElsewhere.emit(),
        isUnkept: () => false,
    });
    readonly isSaving = this.unsaved.isOnItsWay.asReadonly();

    private readonly choicesDraft = new CoreEditorChoicesDraft({
        read: () => this.choices()?.read() ?? {},
        show: (choices) => this.choices()?.show(choices),
    });

    constructor() {
        inject(DestroyRef).onDestroy(() => this.uploader.clearTmpFiles(this.files));
    }

    ngOnInit(): void {
        const { subject, message, files } = this.start();
        this.files = [...files];
        this.form.setValue({ subject, message });
    }

    ngOnChanges({ start }: SimpleChanges<AddonModForumWritingComponent>): void {
        const { subject } = this.form.controls;
        // It may move to another post, whose subject it takes unless it has its own.
        if (!start?.firstChange && subject.value === start?.previousValue.subject) {
            subject.setValue(start.currentValue.subject);
        }
    }

    ngAfterViewInit(): void {
        const choices = this.choices();
        if (choices) {
            const identity = {
                contextLevel: 'module',
                contextInstanceId: this.forum().cmid,
                elementId: CHOICES_ID,
                extraParams: this.draft(),
            };
            void this.choicesDraft.follow(this.formElement()!.nativeElement, identity, choices.start);
        }
    }

    /** Lets the user write the message. */
    focus(): void {
        this.editor().focus();
    }

    /** What was written so far, complete or not. */
    getWriting(): AddonModForumWriting {
        const { subject, message } = this.form.getRawValue();

        return { subject, message: message ?? '', files: this.files };
    }

    /** Completes when all that was begun before is back. */
    allBack(): Promise<void> {
        return this.drafts.allBack(this.formElement());
    }

    /** What is ready to be sent. If something is missing, the user is told. */
    async getComplete(): Promise<AddonModForumWriting | undefined> {
        await this.allBack();
        const { subject, message, files } = this.getWriting();
        if (!subject.trim() || !message.trim()) {
            void this.domUtils.showErrorModal(
                `addon.mod_forum.${subject.trim() ? 'erroremptymessage' : 'erroremptysubject'}`,
                true,
            );

            return undefined;
        }

        return { subject, message: this.textUtils.formatHtmlLines(message), files };
    }

    /** Asks whether what was written may be lost. */
    canLeave(): Promise<boolean> {
        return this.unsaved.canLeave();
    }

    /** Sends it with its drafts, or keeps it for later. If the site refuses it, the user is told, and it stays here with them. */
    async send({ send, ...work }: AddonModForumWritingWay): Promise<void> {
        const { cmid, course } = this.forum();
        const sendForm = async () => {
            try {
                const isSent = await this.unsaved.send(() => this.drafts.sendForm(this.formElement(), send));
                this.unsaved.saved(isSent);

                return isSent;
            } catch (error) {
                this.unsaved.refused();
                throw error;
            }
        };
        const confirm = () => this.drafts.confirmOlder(this.formElement());
        await this.sender.send({ ...work, confirm, send: sendForm }, { id: cmid, modname: 'forum' }, course, this.siteId);
    }

    /** It was sent before it could be changed. */
    overtaken(): void {
        this.unsaved.overtaken();
    }

    /** The user gave it up. Its draft goes. */
    cancelled(): void {
        this.unsaved.cancelled();
    }

    private hasChanged(): boolean {
        const { subject, message, files } = this.getWriting();
        const start = this.start();

        return subject !== start.subject || message !== start.message || this.uploader.areFileListDifferent(files, start.files);
    }
}
