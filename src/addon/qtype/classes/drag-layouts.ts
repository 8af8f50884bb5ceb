// What the pages of questions hold in which things are put somewhere.
import { replaceCorrectnessClasses, replaceFeedbackClasses, treatCorrectnessIcons } from '@core/question/classes/correctness';
import { CoreQuestionText, find } from '@core/question/classes/layouts';
import { isExtraAnswer, removeQuestionPrefix } from '@core/question/classes/names';
import { getAnswerControls } from '@core/question/classes/question-html';
import type { CoreQuestionRecord } from '@core/question/providers/records';
import { convertToElement } from '@providers/utils/dom-html';

import type { AddonQtypeField, AddonQtypeItem, AddonQtypePlace } from './board';

interface DragLayout extends CoreQuestionText {
    items: AddonQtypeItem[];
    readOnly: boolean;
}

export interface AddonQtypeDragTextLayout extends DragLayout {
    places: AddonQtypePlace[];
}

interface PictureLayout extends DragLayout {
    /** Address of the picture, if the site has sent any. */
    picture: string;
}

export interface AddonQtypeDragPictureLayout extends PictureLayout {
    /** With what the place is called, and its corner in pixels of the picture. */
    places: (AddonQtypePlace & { label: string; x: number; y: number })[];
}

export interface AddonQtypeZone {
    /** HTML. */
    label: string;
    shape: string;
    coords: string;
}

export interface AddonQtypeMarkerLayout extends PictureLayout {
    fields: AddonQtypeField[];
    zones: AddonQtypeZone[];
    /** HTML that says what was missed, or nothing. */
    wrongParts: string;
}

/** What the site's own scripts would have started the question with. */
interface Settings {
    drops?: Record<string, { group: number | string; text?: string; xy: string | (number | string)[]; fieldname: string }>;
    dropzones?: Record<string, { markertext?: string; shape?: string; coords?: string }>;
    readonly?: boolean;
    picture?: string;
}

export function readDragText(question: CoreQuestionRecord): AddonQtypeDragTextLayout {
    const root = convertToElement(question.html);
    replaceCorrectnessClasses(root);
    replaceFeedbackClasses(root);
    treatCorrectnessIcons(root);
    const homes = find(root, '.answercontainer');
    const text = find(root, '.qtext');
    const fields = readFields(root);
    const places = [...text.querySelectorAll('span.drop')].map((drop) => ({
        ...(fields[numberOf(drop, 'place') - 1] ?? { name: '', value: '' }),
        group: numberOf(drop, 'group'),
    }));

    return { text: text.innerHTML, items: readItems(homes), places, readOnly: homes.classList.contains('readonly') };
}

export function readDragPicture(question: CoreQuestionRecord): AddonQtypeDragPictureLayout {
    const root = convertToElement(question.html);
    const area = find(root, '.ddarea');
    const values = new Map(readFields(root).map(({ name, value }) => [name, value]));
    const settings = readSettings(question, 'drops');
    const places = Object.values(settings.drops ?? {}).map(({ group, text = '', xy, fieldname }) => {
        const [x, y] = String(xy).split(',').map(Number);

        return { name: fieldname, value: values.get(fieldname) ?? '0', group: Number(group), label: text, x, y };
    });

    return {
        text: find(root, '.qtext').innerHTML,
        items: readItems(area),
        places,
        readOnly: !!settings.readonly,
        picture: readPicture(area, settings),
    };
}

export function readMarkers(question: CoreQuestionRecord): AddonQtypeMarkerLayout {
    const root = convertToElement(question.html);
    const area = find(root, '.ddarea');
    const settings = readSettings(question, 'dropzones');
    const inputs = [...find(root, '.ddform').querySelectorAll('input.choices')];

    return {
        text: find(root, '.qtext').innerHTML,
        items: inputs.map((input) => readMarker(input, area)),
        fields: inputs.map((input) => ({ name: input.getAttribute('name')!, value: input.getAttribute('value') ?? '' })),
        zones: Object.values(settings.dropzones ?? {}).map(({ markertext = '', shape = '', coords = '' }) => ({
            label: withoutLinks(markertext),
            shape,
            coords,
        })),
        wrongParts: root.querySelector('.wrongparts')?.innerHTML ?? '',
        readOnly: !!settings.readonly,
        picture: readPicture(area, settings),
    };
}

/** The address of a picture that is not in the HTML of a question. */
export function findMarkerPicture({ amdArgs }: CoreQuestionRecord): string | undefined {
    return typeof amdArgs?.[1] === 'string' ? amdArgs[1] : undefined;
}

/** The fields of the response, without those of the engine and the behaviour. */
function readFields(root: HTMLElement): AddonQtypeField[] {
    return getAnswerControls(root)
        .filter(({ control, name }) => control.type === 'hidden' && !isExtraAnswer(removeQuestionPrefix(name)))
        .map(({ control, name }) => ({ name, value: control.getAttribute('value') ?? '' }));
}

function readItems(root: HTMLElement): AddonQtypeItem[] {
    return [...root.querySelectorAll('.draghome')].map((home) => ({
        group: numberOf(home, 'group'),
        choice: numberOf(home, 'choice'),
        label: home instanceof HTMLImageElement ? withoutClasses(home) : reviveMarks(home.innerHTML),
        count: home.classList.contains('infinite') ? Infinity : 1,
    }));
}

function readMarker(input: Element, area: HTMLElement): AddonQtypeItem {
    const choice = numberOf(input, 'choice');
    const home = find(area, `.draghome.choice${choice}, .marker.choice${choice}`);
    // The app draws the sign that shows where a marker points.
    home.querySelectorAll('img:not([alt]), img[alt=""]').forEach((sign) => sign.remove());

    return {
        group: 1,
        choice,
        label: home.innerHTML,
        count: input.classList.contains('infinite') ? Infinity : numberOf(input, 'noofdrags', 1),
    };
}

function readPicture(area: HTMLElement, { picture }: Settings): string {
    return picture || (area.querySelector('.dropbackground')?.getAttribute('src') ?? '');
}

/** Sites of former years name what they start a question with; later ones have an order, in which only a picture may be missing. */
function readSettings(question: CoreQuestionRecord, zones: 'drops' | 'dropzones'): Settings {
    if (question.initObjects || !question.amdArgs) {
        return (question.initObjects ?? {}) as Settings;
    }
    const picture = findMarkerPicture(question);
    const [readonly, places] = question.amdArgs.slice(picture === undefined ? 1 : 2);

    return { picture, readonly: readonly as boolean | undefined, [zones]: places };
}

function numberOf(element: Element, prefix: string, otherwise = NaN): number {
    const name = [...element.classList].find((one) => new RegExp(`^${prefix}\\d+$`).test(one));

    return name ? Number(name.slice(prefix.length)) : otherwise;
}

/** The site's script points something out when they are tapped. They lead nowhere. */
function withoutLinks(html: string): string {
    const root = convertToElement(html);
    root.querySelectorAll('a').forEach((link) => link.replaceWith(...link.childNodes));

    return root.innerHTML;
}

function withoutClasses(image: HTMLImageElement): string {
    const copy = image.cloneNode() as HTMLImageElement;
    copy.removeAttribute('class');

    return copy.outerHTML;
}

const ESCAPED_MARK = /&lt;(sub|sup|b|i|em|strong|u)&gt;(.{0,200}?)&lt;\/\1&gt;/gis;

/** Marks within marks: nobody needs more. */
const MAX_DEPTH = 3;

/** Sites escape what authors write into a choice, also small marks such as a raised number. All else stays the text that it is. */
export function reviveMarks(html: string): string {
    let revived = html;
    for (let depth = 0; depth < MAX_DEPTH; depth++) {
        revived = revived.replace(ESCAPED_MARK, '<$1>$2</$1>');
    }

    return revived;
}
