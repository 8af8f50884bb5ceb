/*
 * Handles answers made of a text, attached files or both, and brings them into the form in which
 * they are stored or sent. The rules read from the question decide which of the two count, and the
 * judgements combine them with the files that AddonQtypeEssayFiles knows for the question and its
 * owner. prepareAnswers uploads the files, or stores them and notes them in the answers when
 * offline. prepareSyncData later takes that note out again, moves the answers to the current file
 * areas and uploads what was stored.
 */
import { inject, Injector, Service, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreQuestionFilesError } from '@core/question/classes/files-error';
import type { CoreQuestionHandler } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type {
    CoreQuestionAnswers,
    CoreQuestionJudgement,
    CoreQuestionOwner,
    CoreQuestionRecord,
} from '@core/question/providers/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonQtypeEssayFiles } from '../classes/essay-files';
import { findEssayFields, readEssayRules } from '../classes/essay-layout';
import { isSameAt } from './calculated';

/** Fields within a question. */
const ITEM_ID = 'answer:itemid';
/**
 * prepareAnswers builds this key from the name of the attachments field plus "_offline", so the
 * two have to stay in step.
 */
const OFFLINE_FILES = 'attachments_offline';

/** A text in people's own words, and files. */
@Service()
export class AddonQtypeEssayHandler implements CoreQuestionHandler {
    readonly name = 'AddonQtypeEssay';
    readonly type = 'qtype_essay';

    private readonly files = inject(AddonQtypeEssayFiles);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    isEnabled(): boolean {
        return true;
    }

    async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await import('../components/essay')).AddonQtypeEssayComponent;
    }

    getPreventSubmitMessage({ html, responsefileareas }: CoreQuestionRecord): string | undefined {
        // With file areas in the question nothing needs to be held back. Without them, attachments
        // block the sending first, then files embedded in the text.
        if (responsefileareas) {
            return undefined;
        }
        // Only the page is passed on, so the rules are read without the question's settings.
        if (readEssayRules({ html } as CoreQuestionRecord).allowsAttachments) {
            return 'core.question.errorattachmentsnotsupportedinsite';
        }

        return this.helper.hasDraftFileUrls(html) ? 'core.question.errorembeddedfilesnotsupportedinsite' : undefined;
    }

    isCompleteResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): CoreQuestionJudgement {
        const { settings, responsefileareas } = question;
        const { allowsAttachments, hasInlineText } = readEssayRules(question);
        const hasText = this.hasText(question, answers);
        // Where no attachments are allowed the text alone decides, and neither settings nor file
        // areas are needed.
        if (!allowsAttachments) {
            return hasText ? 1 : 0;
        }
        // How many files are required stands in the settings, so without them, or without file
        // areas, the answer stays undecided.
        if (!settings || !responsefileareas) {
            return -1;
        }
        const isTextEnough = !hasInlineText || hasText || String(settings['responserequired']) === '0';

        // Text and files must both suffice. With responserequired "1" and attachmentsrequired "2",
        // a text with one file gives 0 and a text with two files gives 1.
        return isTextEnough && this.files.getAll(question, owner).length >= Number(settings['attachmentsrequired']) ? 1 : 0;
    }

    isGradableResponse(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): CoreQuestionJudgement {
        // Undecided even if there is a text, since this test comes before the text is looked at.
        if (!question.responsefileareas) {
            return -1;
        }

        // Either part is enough here, however many files the settings require.
        return this.hasText(question, answers) || this.files.getAll(question, owner).length ? 1 : 0;
    }

    /** With a network the files of both answers are those of the site; without one each answer tells which files it has. */
    isSameResponse(
        question: CoreQuestionRecord,
        previous: CoreQuestionAnswers,
        current: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): boolean {
        const { allowsAttachments, hasInlineText } = readEssayRules(question);
        // The text is compared first, as a difference there settles the matter without a look at
        // the files.
        if (hasInlineText && !isSameAt('answer', previous, current)) {
            return false;
        }
        if (!allowsAttachments || !question.responsefileareas) {
            return true;
        }

        // The offline notes are compared as JSON text. If the previous answers have none, the file
        // service is asked whether the files have changed.
        return OFFLINE_FILES in previous ? isSameAt(OFFLINE_FILES, previous, current) : !this.files.haveChanged(question, owner);
    }

    /**
     * Changes the given answers in place, under the names that the fields have on the page. The
     * text is done before the files, so it is already prepared if storing or uploading fails.
     */
    async prepareAnswers(
        question: CoreQuestionRecord,
        answers: CoreQuestionAnswers,
        offline: boolean,
        owner: CoreQuestionOwner,
    ): Promise<void> {
        const { textarea, attachments } = findEssayFields(question.html);
        if (textarea && answers[textarea.name] !== undefined) {
            answers[textarea.name] = await this.prepareText(question, String(answers[textarea.name]), textarea.value, owner);
        }
        // Without its field the question is not on screen, and nobody has touched its files.
        if (attachments && answers[attachments.name] !== undefined) {
            if (offline) {
                // What was lost is kept out of the note, which describes just the stored files.
                const { lost, ...files } = await this.files.store(question, owner);
                answers[`${attachments.name}_offline`] = JSON.stringify(files);
                // Thrown only after the note is written, so the answers still tell which files
                // were kept.
                if (lost) {
                    throw new CoreQuestionFilesError(this.translate.instant('core.question.errorfilenotkept', { $a: lost }));
                }
            } else {
                await this.files.upload(question, Number(answers[attachments.name]), owner);
            }
        }
    }

    countMissingFiles(question: CoreQuestionRecord, owner: CoreQuestionOwner): number {
        return this.files.countMissing(question, owner);
    }

    /**
     * The areas that the site gave for the text's files and for the attachments are new ones by now. Only the files take time: the answers
     * are ready before.
     */
    async prepareSyncData(question: CoreQuestionRecord, answers: CoreQuestionAnswers, owner: CoreQuestionOwner): Promise<void> {
        const { itemId, attachments } = findEssayFields(question.html);
        if (itemId && answers[ITEM_ID] !== undefined) {
            // The slash after the number keeps area 11 from matching area 110. With old area 11
            // and new area 42, "/user/draft/11/a.png" becomes "/user/draft/42/a.png". Number()
            // makes sure that nothing but a number gets into the pattern.
            const oldArea = new RegExp(`(/draftfile\\.php/\\d+/user/draft/)${Number(answers[ITEM_ID])}/`, 'g');
            // The digits of the new area follow "$1" directly. This works because the pattern has
            // a single group: "$142" is read as group 1 and then "42".
            answers['answer'] = String(answers['answer'] ?? '').replace(oldArea, `$1${Number(itemId.value)}/`);
            // Has to come after the replacement, which still needs the old number.
            answers[ITEM_ID] = itemId.value;
        }
        if (attachments) {
            // Must be set before the upload below, which takes its target area from here.
            answers['attachments'] = attachments.value;
        }
        const files = answers[OFFLINE_FILES];
        // The note was read just above, so it can leave the answers before the upload starts.
        delete answers[OFFLINE_FILES];
        if (files) {
            await this.files.uploadStored(question, String(files), Number(answers['attachments']), owner);
        }
    }

    deleteOfflineData(question: CoreQuestionRecord, owner: CoreQuestionOwner): Promise<void> {
        return this.helper.deleteStoredQuestionFiles(question, owner);
    }

    /** Gives a text the form that the site's own editor would. One that was left empty stays so, or it would count as an answer. */
    private async prepareText(
        question: CoreQuestionRecord,
        text: string,
        original: string,
        { siteId }: CoreQuestionOwner,
    ): Promise<string> {
        if (!text || readEssayRules(question).isPlainText) {
            return text;
        }
        const site = await this.sites.getSite(siteId);
        const files = this.helper.getResponseFileAreaFiles(question, 'answer');

        // The draft addresses are restored first, with the help of the field's original text, and
        // the lines are formatted afterwards.
        return this.texts.formatHtmlLines(this.texts.restoreDraftfileUrls(site.getURL(), text, original, files));
    }

    private hasText(question: CoreQuestionRecord, { answer }: CoreQuestionAnswers): boolean {
        const text = String(answer ?? '');

        // In plain text even a single space counts as text. For HTML the text utility decides, so
        // that markup alone need not pass for an answer.
        return readEssayRules(question).isPlainText ? !!text : !this.texts.htmlIsBlank(text);
    }
}
