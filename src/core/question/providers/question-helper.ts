/*
 * Picks buttons, choices and other parts out of a question's HTML and records them in fields of
 * the question, such as `behaviourButtons`, `feedbackHtml` and `behaviourSeenInput`. Parsing is
 * left to `classes/question-html`; the methods here decide what to look for and where it goes.
 * They change the question in place, so a part that one call has moved must be sought in its new
 * field by the next. Other methods gather files for download and find the folder of stored ones.
 * The one thing remembered between calls is when an error was last shown.
 */
import { inject, OutputEmitterRef, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { convertToElement } from '@providers/utils/dom-html';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';

import * as correctness from '../classes/correctness';
import { removeQuestionPrefix } from '../classes/names';
import * as html from '../classes/question-html';
import { CoreQuestionProvider } from './question';
import { CoreQuestionDelegate } from './question-delegate';
import type { CoreQuestionAnswers, CoreQuestionNamedValue, CoreQuestionOwner, CoreQuestionRecord } from './records';

/** A page of questions that all fail says so once, in milliseconds. */
const ERROR_PAUSE = 500;

/** Where the texts of a question stand, for their filters. */
export interface CoreQuestionContext {
    component?: string;
    componentId?: number;
    contextLevel?: string;
    contextInstanceId?: number;
    courseId?: number;
}

/**
 * Has no spaces outside its brackets, so that further conditions can be joined to it directly, as
 * the redo button does.
 */
const SUBMIT = ':is(input, button)[type="submit"]';

/** Takes the site's pages of questions apart, and looks after their files. */
@Service()
export class CoreQuestionHelperProvider {
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly fileTexts = inject(CoreFilepoolTexts);
    private readonly files = inject(CoreFileProvider);
    private readonly questions = inject(CoreQuestionProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly modals = inject(CoreModals);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly types = inject(CoreQuestionDelegate);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * Starts at 0, so the first error is far more than the pause away and is shown.
     */
    private lastErrorShown = 0;

    // What a behaviour adds to a question.

    addBehaviourButton(question: CoreQuestionRecord, button?: Element | null): void {
        // Callers may pass on the result of a search as it is: with no button, the question stays
        // untouched.
        if (button) {
            const field = html.toField(button);
            // An element "button" shows its content, and may add some for screen readers, who hear the question before it here.
            const shown = button.cloneNode(true) as Element;
            shown.querySelectorAll(correctness.UNSEEN).forEach((part) => part.remove());
            const text = shown.textContent?.trim();
            // An element "input" has no text content, so the empty string gives way to its value:
            // one with the value "Check" is listed as "Check".
            (question.behaviourButtons ??= []).push({ ...field, text: text || field.value });
        }
    }

    extractQbehaviourButtons(question: CoreQuestionRecord, selector = `.im-controls ${SUBMIT}`): void {
        // A question that the app cannot submit gets no buttons to submit it with.
        if (!this.types.getPreventSubmitMessage(question)) {
            const buttons = html.look(question.html).querySelectorAll(selector);
            buttons.forEach((button) => this.addBehaviourButton(question, button));
        }
    }

    /** Finds how certain the user can say to be. Gives whether they are asked. */
    extractQbehaviourCBM(question: CoreQuestionRecord): boolean {
        const labels = html.look(question.html).querySelectorAll('.im-controls .certaintychoices label[for*="certainty"]');
        // Starting from a new list keeps a second call from adding the same options again.
        const options = (question.behaviourCertaintyOptions = []) as NonNullable<CoreQuestionRecord['behaviourCertaintyOptions']>;
        for (const label of labels) {
            const radio = label.querySelector<HTMLInputElement>('input[type="radio"]');
            if (radio) {
                options.push({ ...html.toField(radio), text: this.texts.cleanTags(label.innerHTML) });
                if (radio.checked) {
                    question.behaviourCertaintySelected = radio.value;
                }
            }
        }
        // Read after the radio buttons, so that an answer kept on the device wins over the one
        // checked in the site's HTML. Names in `localAnswers` lack the question's prefix.
        const stored = question.localAnswers?.['-certainty'];
        if (stored !== undefined) {
            question.behaviourCertaintySelected = String(stored);
        }

        // Counts labels, not options: labels without a radio button inside still give true, with
        // an empty list of options.
        return labels.length > 0;
    }

    extractQbehaviourRedoButton(question: CoreQuestionRecord): void {
        const button = `${SUBMIT}:is([name*=redoslot], [name*=tryagain])`;
        // The outcome may still be in `html`, or already in `feedbackHtml` if
        // extractQuestionFeedback ran before. Each successful search adds a button, so the search
        // ends at the first one found.
        const isFound =
            this.searchBehaviourButton(question, 'html', `.outcome ${button}`) ||
            this.searchBehaviourButton(question, 'feedbackHtml', button);
        if (!isFound) {
            this.searchBehaviourButton(question, 'infoHtml', button);
        }
    }

    searchBehaviourButton(question: CoreQuestionRecord, htmlProperty: html.QuestionHtmlProperty, selector: string): boolean {
        const button = html.takeElement(question, htmlProperty, selector);
        this.addBehaviourButton(question, button);

        return !!button;
    }

    extractQbehaviourSeenInput(question: CoreQuestionRecord): boolean {
        const input = html.takeElement(question, 'html', 'input[type="hidden"][name*=seen]');
        if (input) {
            // Just the name and value are kept, as nothing of this field is to be seen.
            const { name, value } = html.toField(input);
            question.behaviourSeenInput = { name, value };
        }

        return !!input;
    }

    // Its parts.

    extractQuestionScripts(question: CoreQuestionRecord, usageId: number): void {
        html.extractScripts(question, usageId);
    }

    extractQuestionInfoBox(question: CoreQuestionRecord, selector: string): void {
        html.extractLastOutside(question, selector, 'infoHtml');
    }

    extractQuestionFeedback(question: CoreQuestionRecord): void {
        html.extractLastOutside(question, '.outcome', 'feedbackHtml');
    }

    extractQuestionComment(question: CoreQuestionRecord): void {
        html.extractLastOutside(question, '.comment', 'commentHtml');
    }

    getQuestionSequenceCheckFromHtml(text?: string): CoreQuestionNamedValue | undefined {
        return html.findNamedValue(text, 'input[name*=sequencecheck]');
    }

    getValidationErrorFromHtml(text: string): string | undefined {
        // An empty error element counts as no error, since "" becomes undefined.
        return html.look(text).querySelector('.validationerror')?.innerHTML || undefined;
    }

    // Its answers.

    getAllInputNamesFromHtml(text: string): Record<string, boolean> {
        const controls = html.getAnswerControls(html.look(text));

        // Serves as a set of names: controls that share one, like the radio buttons of a single
        // choice, end up as one key.
        return Object.fromEntries(controls.map(({ name }) => [removeQuestionPrefix(name), true]));
    }

    getAnswersFromForm(form?: HTMLElement | null): CoreQuestionAnswers {
        return html.getAnswersFromForm(form);
    }

    loadLocalAnswersInHtml(question: CoreQuestionRecord): void {
        // Without local answers an empty object is passed, so no caller has to check first.
        question.html = html.fillIn(question.html, question.localAnswers ?? {});
    }

    getQuestionStateClass(name: string): string {
        return `core-question-${this.questions.getState(name).class}`;
    }

    /** Ends a question that cannot be shown. */
    showComponentError(onAbort?: Pick<OutputEmitterRef<void>, 'emit'>, error?: unknown): void {
        const now = Date.now();
        // The time moves on just when a message is shown. With errors at 0, 300 and 600 ms after
        // the first, the second is silent, while the third is 600 ms from the last message and is
        // shown.
        if (now - this.lastErrorShown > ERROR_PAUSE) {
            this.lastErrorShown = now;
            void this.dom.showErrorModalDefault(error, 'addon.mod_quiz.errorparsequestions', true);
        }
        // Outside the condition, because each failed question has to end, even when its message
        // was held back.
        onAbort?.emit();
    }

    // Its files.

    /** Downloads what a question needs to be shown without a network. */
    async prefetchQuestionFiles(
        question: CoreQuestionRecord,
        component: string = CoreQuestionProvider.COMPONENT,
        componentId: number | string = question.number ?? question.slot,
        siteId?: string,
        usageId = 0,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const found = [
            ...this.fileTexts.extractDownloadableFilesFromHtml(question.html),
            // Last, since these tell how old a file is.
            ...this.types.getAdditionalDownloadableFiles(question, usageId),
        ].map((file) => (typeof file === 'string' ? { fileurl: file, timemodified: 0 } : file));
        // Files of the site's plugins are left out if the site does not allow downloads, and the
        // theme's flag icons are left out in either case.
        const isWanted = ({ fileurl }: { fileurl: string }) =>
            (site.canDownloadFiles() || !this.urls.isPluginFileUrl(fileurl)) &&
            !(fileurl.includes('theme/image.php') && fileurl.includes('flagged'));
        // Keyed by address, so each file is fetched once and the later entry wins: a file found in
        // the HTML with time 0 and then given by the type with time 1700 keeps 1700.
        const wanted = new Map(found.filter(isWanted).map((file) => [file.fileurl, file]));
        await this.fileLists.downloadOrPrefetchFiles({
            siteId: site.getId(),
            files: [...wanted.values()],
            prefetch: true,
            component,
            componentId,
        });
    }

    getQuestionAttachmentsFromHtml(text: string): { filename: string; fileurl: string }[] {
        const root = convertToElement(text);
        // Goes before the links are gathered, so that those inside the file manager are not taken
        // for attachments.
        root.querySelector('[id*=filemanager]')?.remove();

        return [...root.querySelectorAll('a')].flatMap((link) => {
            const fileurl = link.getAttribute('href');

            // A link without an address or content adds an empty list, which flatMap drops.
            return fileurl && link.innerHTML ? [{ filename: this.texts.cleanTags(link.innerHTML, true).trim(), fileurl }] : [];
        });
    }

    async getStoredQuestionFiles(question: CoreQuestionRecord, owner: CoreQuestionOwner) {
        return this.files.getDirectoryContents(this.getQuestionFolder(question, owner));
    }

    async deleteStoredQuestionFiles(question: CoreQuestionRecord, owner: CoreQuestionOwner): Promise<void> {
        // A folder that cannot be removed, for instance because no file was ever stored, does not
        // make the call fail.
        await this.utils.ignoreErrors(this.files.removeDir(this.getQuestionFolder(question, owner)));
    }

    getResponseFileAreaFiles({ responsefileareas }: CoreQuestionRecord, areaName: string): CoreWSExternalFile[] {
        // Gives an empty list both when the question has no file areas and when none has this
        // name.
        return responsefileareas?.find(({ area }) => area === areaName)?.files ?? [];
    }

    hasDraftFileUrls(text: string): boolean {
        return text.includes('draftfile.php');
    }

    async clearTmpData(questions: readonly CoreQuestionRecord[] | undefined, owner: CoreQuestionOwner): Promise<void> {
        // The questions are handled side by side, and one failure rejects the whole call without
        // stopping the others.
        await Promise.all((questions ?? []).map((question) => this.types.clearTmpData(question, owner)));
    }

    /** Lets the feedback behind the icons of a question on screen be read. */
    treatCorrectnessIconsClicks(element: HTMLElement, context: CoreQuestionContext): void {
        // The text component calls this after each render, so icons already treated are skipped;
        // otherwise one tap would open the feedback several times.
        for (const icon of element.querySelectorAll<HTMLElement>('i.icon.questioncorrectnessicon:not([tappable])')) {
            const behind = icon.nextElementSibling;
            // Feedback counts if it is the very next element and hidden. Anything else, or an
            // empty one, leaves the icon as it was.
            const feedback = behind?.matches(`.feedbackspan${correctness.UNSEEN}`) && behind.innerHTML;
            if (!feedback) {
                continue;
            }
            icon.setAttribute('tappable', '');
            icon.tabIndex = 0;
            icon.role = 'button';
            const open = () =>
                void this.modals.viewText(this.translate.instant('core.question.feedback'), feedback, {
                    ...context,
                    filter: true,
                });
            icon.addEventListener('click', open);
            // An "i" element gets no click from the keyboard, whatever its role, so both keys of a
            // button are handled here. Preventing the default keeps the space bar from scrolling
            // the page.
            icon.addEventListener('keydown', (event) => {
                if (event.key === 'Enter' || event.key === ' ') {
                    event.preventDefault();
                    open();
                }
            });
        }
    }

    /** Where a question keeps files until they are sent. */
    getQuestionFolder({ type, slot }: CoreQuestionRecord, { component, componentId, siteId }: CoreQuestionOwner): string {
        // Type, component, slot, componentId and site together decide the folder. Storing, reading
        // and deleting must use the same owner, or they work on different folders.
        return this.questions.getQuestionFolder(
            type,
            component,
            this.questions.getQuestionComponentId({ slot }, componentId),
            siteId,
        );
    }
}
