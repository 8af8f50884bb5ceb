// Questions that people answer in their own words, and with files, and that people mark.
import { hash } from 'node:crypto';

import type { ExternalFile } from '../call.ts';
import { escapeHtml } from '../filters.ts';
import { context, type SiteFile } from '../state.ts';
import { type Common, type Kind, type Place, questionText } from './kinds.ts';

export type EssayQuestion = Common & {
    type: 'essay';
    /** Default "editor". */
    format?: 'editor' | 'editorfilepicker' | 'plain' | 'monospaced' | 'noinline';
    /** How many files; -1 for any number. */
    attachments?: number;
    /**
     * Goes out as a string in the settings, "0" when left out.
     */
    attachmentsRequired?: number;
    /**
     * Sent as `filetypeslist`, where leaving it out gives null and not an empty list.
     */
    types?: string[];
};

type Area = 'answer' | 'attachments';

/**
 * Stands in a kept answer where a page has the address of a draft area. Each page gets a new draft
 * id, so an address kept as it was would point to an old draft.
 */
const PLACEHOLDER = '@@PLUGINFILE@@/';

/** Where the files of an answer lie. */
const areaOf = ({ module, usage, slot }: Place, area: Area) =>
    `${context.module(module)}/question/response_${area}/${usage}${String(slot).padStart(3, '0')}`;

/** Makes a draft area with what the answer has so far, as every page that can change it does. */
function draft(place: Place, area: Area): number {
    // The id returned goes into a hidden field of the page and comes back with the answer, where
    // `keepFiles` takes the files out of the draft again. The copies differ from the kept files in
    // their area alone, so changes in the draft leave the kept ones as they are until then.
    const { call } = place;
    const id = call.site.newId();
    call.site
        .filesIn(areaOf(place, area))
        .forEach((file) => call.site.addFile({ ...file, area: `${context.user(call.user.id)}/user/draft/${id}` }));

    return id;
}

const draftUrl = ({ call }: Place, id: number | string) =>
    `${call.url}/draftfile.php/${context.user(call.user.id)}/user/draft/${id}/`;

const takesText = ({ format }: EssayQuestion) => format !== 'noinline';
/**
 * -1 counts as well, since everything but 0 takes files.
 */
const takesFiles = ({ attachments = 0 }: EssayQuestion) => attachments !== 0;
const isPlain = ({ format }: EssayQuestion) => format === 'plain' || format === 'monospaced';

export const essays: Kind<EssayQuestion> = {
    // No input of the page is called "files": `keepFiles` writes that answer. As `needsAll` is not
    // set, `judge` finds an essay complete with words alone or with a file alone.
    fields: (question) => [...(takesText(question) ? ['answer'] : []), ...(takesFiles(question) ? ['files'] : [])],
    // With no share, `judgeAtEnd` says "needsgrading", or "gaveup" if neither words nor files
    // came.
    mark: () => null,
    render(question, prefix, state) {
        const { format = 'editor', text } = question;
        const answer = state.answers['answer'] ?? '';
        // Leaves before any draft is made: a page that can only be read links to the kept files
        // themselves.
        if (state.isOver) {
            const links = state.call.site
                .filesIn(areaOf(state, 'attachments'))
                .map((file: SiteFile) => `<p><a href="${state.call.fileUrl(file)}">${escapeHtml(file.filename)}</a></p>`);
            const shown = isPlain(question) ? escapeHtml(answer) : state.call.text(answer, areaOf(state, 'answer'));

            return `${questionText(text)}<div class="ablock"><div class="answer">
                <div class="qtype_essay_${format} qtype_essay_response readonly">${shown}</div></div>
                <div class="attachments">${links.join('')}</div></div>`;
        }
        const field = (name: string, value: string | number) => `<input type="hidden" name="${prefix}${name}" value="${value}">`;
        // Without a draft this stays undefined, which below also leaves the addresses in the text
        // alone and drops the field with the item id.
        const itemId = format === 'editorfilepicker' ? draft(state, 'answer') : undefined;
        const written = itemId ? answer.replaceAll(PLACEHOLDER, draftUrl(state, itemId)) : answer;
        const area = `<div><textarea id="${prefix}answer_id" name="${prefix}answer" class="qtype_essay_${format} qtype_essay_response"
            rows="15">${escapeHtml(written)}</textarea></div>${field('answerformat', isPlain(question) ? 2 : 1)}${itemId ? field('answer:itemid', itemId) : ''}`;
        // Built even when no files are taken, and then not used. The check inside still matters,
        // because `draft` would otherwise make an area that no page refers to.
        const manager = `<div class="attachments"><div id="filemanager-${state.slot}" class="filemanager">
            <object type="text/html" data="${state.call.url}/repository/draftfiles_manager.php?maxbytes=1048576&amp;areamaxbytes=-1"></object></div>
            ${takesFiles(question) ? field('attachments', draft(state, 'attachments')) : ''}</div>`;

        return `${questionText(text)}<div class="ablock"><div class="answer">${takesText(question) ? area : ''}</div>${
            takesFiles(question) ? manager : ''
        }</div>`;
    },
    settings: ({ format = 'editor', attachments = 0, attachmentsRequired = 0, types }) => ({
        responseformat: format,
        responserequired: '1',
        responsefieldlines: '15',
        attachments: String(attachments),
        attachmentsrequired: String(attachmentsRequired),
        maxbytes: '0',
        filetypeslist: types ?? null,
    }),
    files: (_question, place) =>
        (['answer', 'attachments'] as const).map((area) => ({
            area,
            files: place.call.site.filesIn(areaOf(place, area)).map((file): ExternalFile => place.call.file(file)),
        })),
    keepFiles(question, answers, place) {
        const { call } = place;
        if (takesFiles(question) && answers['attachments']) {
            const kept = call.takeDraft(Number(answers['attachments']), areaOf(place, 'attachments'));
            // Tells later that there is an answer, even one without a word.
            answers['files'] = kept.length ? String(kept.length) : '';
            // An area may hold more than the last time, under the same number.
            answers['attachments'] = kept.map(({ filename, content }) => `${filename} ${hash('sha1', content)}`).join();
        }
        const itemId = answers['answer:itemid'];
        if (itemId) {
            call.takeDraft(Number(itemId), areaOf(place, 'answer'));
            answers['answer'] = answers['answer']?.replaceAll(draftUrl(place, itemId), PLACEHOLDER) ?? '';
            // The id belongs to the page that was sent. The next page that can be changed makes
            // its own draft from the kept files.
            delete answers['answer:itemid'];
        }
    },
};
