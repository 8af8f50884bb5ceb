import { CoreQuestionText, readText } from '@core/question/classes/layouts';
import type { CoreQuestionNamedValue, CoreQuestionRecord } from '@core/question/providers/records';
import { convertToElement } from '@providers/utils/dom-html';

/** What an essay takes. */
export interface AddonQtypeEssayRules {
    hasInlineText: boolean;
    allowsAttachments: boolean;
    isPlainText: boolean;
    isMonospaced: boolean;
    /** Whether pictures and the like may stand in the text. */
    allowsAnswerFiles: boolean;
}

export interface AddonQtypeEssayLayout extends CoreQuestionText, AddonQtypeEssayRules {
    textarea?: CoreQuestionNamedValue;
    /** What goes back to the site as it came: the text's format, and the areas for its files. */
    hiddenFields: CoreQuestionNamedValue[];
    attachmentsDraftIdInput?: CoreQuestionNamedValue;
    /** Any number below 0 is no limit. */
    attachmentsMaxFiles?: number;
    attachmentsMaxBytes?: number;
    attachmentsAcceptedTypes?: string;
    /** HTML of an answer that can only be read. */
    answer?: string;
}

const TEXT = 'textarea[name*=_answer]';
const ATTACHMENTS = '.attachments input[name*=_attachments]';

/** The fields of an essay with which its handler has to do. */
export function findEssayFields(html: string) {
    const root = convertToElement(html);

    return {
        textarea: root.querySelector<HTMLTextAreaElement>(TEXT) ?? undefined,
        itemId: toNamedValue(root.querySelector('input[type="hidden"][name*="_answer:itemid"]')),
        attachments: toNamedValue(root.querySelector(ATTACHMENTS)),
    };
}

export function readEssayRules({ html, settings }: CoreQuestionRecord): AddonQtypeEssayRules {
    if (settings) {
        const format = settings['responseformat'];

        return {
            hasInlineText: format !== 'noinline',
            allowsAttachments: String(settings['attachments'] ?? '0') !== '0',
            isPlainText: format === 'plain' || format === 'monospaced',
            isMonospaced: format === 'monospaced',
            allowsAnswerFiles: format === 'editorfilepicker',
        };
    }
    const root = convertToElement(html);
    const has = (selector: string) => !!root.querySelector(selector);

    return {
        hasInlineText: has(TEXT),
        allowsAttachments: has('div[id*=filemanager]'),
        isPlainText: has('.qtype_essay_plain, .qtype_essay_monospaced'),
        isMonospaced: has('.qtype_essay_monospaced'),
        allowsAnswerFiles: has('input[name*="_answer:itemid"]'),
    };
}

export function readEssay(question: CoreQuestionRecord, isReview: boolean): AddonQtypeEssayLayout {
    const { root, text } = readText(question);
    const { settings } = question;
    const rules = readEssayRules(question);
    const { textarea, itemId, attachments } = findEssayFields(question.html);
    if (isReview || (!textarea && (rules.hasInlineText || !rules.allowsAttachments))) {
        // Where files are only shown, nothing else tells that the essay takes them.
        const allowsAttachments = rules.allowsAttachments || (!settings && !!root.querySelector('.attachments a'));

        return {
            text,
            ...rules,
            allowsAttachments,
            hiddenFields: [],
            answer: root.querySelector('.qtype_essay_response')?.innerHTML ?? '',
        };
    }
    const format = toNamedValue(root.querySelector('input[type="hidden"][name*=answerformat]'));
    const types = settings?.['filetypeslist'];

    return {
        text,
        ...rules,
        // What stands in it is a text already, whatever it looks like.
        textarea: textarea && { name: textarea.name, value: textarea.value },
        hiddenFields: [format, itemId, attachments].filter((field) => !!field),
        attachmentsDraftIdInput: attachments,
        attachmentsMaxFiles: settings ? Number(settings['attachments']) : undefined,
        attachmentsMaxBytes: readMaxBytes(root),
        attachmentsAcceptedTypes: Array.isArray(types) ? types.join() : types ? String(types) : undefined,
    };
}

/** The site tells its own upload area how much it takes. -1 is no limit. */
function readMaxBytes(root: HTMLElement): number | undefined {
    const address = root.querySelector('.attachments object')?.getAttribute('data');
    const query = new URLSearchParams(address?.split('?')[1]);
    const [one, all] = [query.get('maxbytes'), query.get('areamaxbytes')].map((limit) => Number(limit ?? -1));
    if (!address) {
        return undefined;
    }

    return one === -1 || all === -1 ? Math.max(one, all) : Math.min(one, all);
}

function toNamedValue(field: Element | null): CoreQuestionNamedValue | undefined {
    const name = field?.getAttribute('name');

    return name ? { name, value: field!.getAttribute('value') ?? '' } : undefined;
}
