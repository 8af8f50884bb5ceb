// Questions whose answers are put somewhere: into the gaps of a text, or onto a picture.
import type { Attachment } from '../school/build.ts';
import { context } from '../state.ts';
import {
    type Answers,
    type Common,
    fillGaps,
    gapsOf,
    iconOf,
    type Kind,
    markOf,
    type Place,
    questionText,
    shareOf,
    startNewer,
    startOlder,
} from './kinds.ts';

/**
 * The position in the list, from 1, is what gaps and places refer to. What gets answered is
 * another number, counted within the group; numberOf turns the one into the other.
 */
export interface Item {
    label: string;
    picture?: Attachment;
    /** From 1. Items go only into places of their own group. */
    group?: number;
    isUnlimited?: boolean;
}

/** `[[1]]` is a gap for the first item. */
export type DragTextQuestion = Common & { type: 'ddwtos'; items: Item[] };

export type DragPictureQuestion = Common & {
    type: 'ddimageortext';
    picture: Attachment;
    items: Item[];
    /** Where items belong, by their numbers, in pixels of the picture. */
    places: { item: number; at: [x: number, y: number]; label: string }[];
};

/**
 * Zones name their marker by its position from 1. The form of coords depends on the shape:
 * 'x,y;radius' for a circle, 'left,top;width,height' for a rectangle, and one point after another
 * for a polygon.
 */
export type MarkerQuestion = Common & {
    type: 'ddmarker';
    picture: Attachment;
    markers: { label: string; count?: number; isUnlimited?: boolean }[];
    zones: { marker: number; shape: 'circle' | 'rectangle' | 'polygon'; coords: string }[];
};

/**
 * The colon of a prefix such as q7:2_ is replaced in the id, while the name keeps it. Only the
 * first colon is replaced, and the prefix has just one.
 */
const fieldId = (name: string) => name.replace(':', '_');

const field = (name: string, value: string, classes: string) =>
    `<input type="hidden" id="${fieldId(name)}" name="${name}" value="${value}" class="${classes}">`;

const groupOf = ({ group = 1 }: Item) => group;

/** The number that an item has within its group, which is what is answered. */
function numberOf(items: Item[], item: string | number): string {
    // Of four items whose last two are in group 2, item 3 has number 1 and item 4 has number 2.
    // The item has to exist, since its group is read. It is then found by identity, so two items
    // with the same label stay apart.
    const wanted = items[Number(item) - 1];

    return String(items.filter((other) => groupOf(other) === groupOf(wanted)).indexOf(wanted) + 1);
}

/**
 * The index counts from 0 and numberOf from 1, hence the step between them.
 */
const classesOf = (items: Item[], item: Item, index: number) =>
    `draghome choice${numberOf(items, index + 1)} group${groupOf(item)}${item.isUnlimited ? ' infinite' : ''}`;

/** A picture of a question, as a file of the site. */
function urlOf({ call, module }: Place, type: string, { name: filename, mimetype, content }: Attachment): string {
    const area = `${context.module(module)}/qtype_${type}/bgimage/0`;
    // Rendering again reuses the stored file instead of adding another. Backgrounds and items of
    // one question type share an area within a module, so different pictures there need different
    // names.
    const known = call.site.filesIn(area).find((file) => file.filename === filename);

    return call.fileUrl(known ?? call.site.addFile({ area, filepath: '/', filename, mimetype, content }));
}

const image = (address: string, classes: string, alt = '') => `<img src="${address}" class="${classes}" alt="${alt}">`;

export const dragTexts: Kind<DragTextQuestion> = {
    fields: ({ text }) => gapsOf(text).map((_, index) => `p${index + 1}`),
    needsAll: true,
    zeroIsNone: true,
    // What is expected are numbers within groups: if the gaps take items 1, 2 and 3, and item 3 is
    // the first of group 2, these are '1', '2' and '1'.
    mark: ({ text, items }, answers) =>
        shareOf(
            gapsOf(text).map((item) => numberOf(items, item)),
            answers,
        ),
    render({ text, items }, prefix, state) {
        // Filled as a side effect while fillGaps runs, so it may be joined only after that.
        const fields: string[] = [];
        const filled = fillGaps(text, (item, index) => {
            const name = `p${index + 1}`;
            // Items are numbered from 1, which leaves '0' free to stand for an empty gap.
            const answer = state.answers[name] ?? '0';
            const classes = `place${index + 1} group${groupOf(items[Number(item) - 1])}`;
            const isRight = answer === numberOf(items, item);
            fields.push(field(prefix + name, answer, classes));
            return `<span class="${classes} drop${markOf(state, isRight)}"></span>${iconOf(state, isRight)}`;
        });
        // Each group gets a home of its own, in the order in which the groups first appear among
        // the items.
        const groups = Map.groupBy(items, groupOf);
        const homes = [...groups].map(
            ([group, members]) =>
                `<div class="draggrouphomes${group}">${members
                    .map((item) => `<span class="${classesOf(items, item, items.indexOf(item))}">${item.label}</span>`)
                    .join(' ')}</div>`,
        );

        return `${questionText(filled)}<div class="answercontainer${state.isOver ? ' readonly' : ''}">${homes.join('')}</div>${fields.join('')}`;
    },
};

export const dragPictures: Kind<DragPictureQuestion> = {
    fields: ({ places }) => places.map((_, index) => `p${index + 1}`),
    needsAll: true,
    zeroIsNone: true,
    mark: ({ places, items }, answers) =>
        shareOf(
            places.map(({ item }) => numberOf(items, item)),
            answers,
        ),
    render({ text, picture, items, places, isOlder }, prefix, state) {
        const homes = items.map((item, index) => {
            // The number in dragitemhomes counts from 0 over all items, unlike the one in choice,
            // which counts from 1 within the group.
            const classes = `${classesOf(items, item, index)}${isOlder ? ` dragitemhomes${index}` : ''}`;
            const address = item.picture && urlOf(state, 'ddimageortext', item.picture);
            // In the older form the picture itself is what gets dragged; the newer one wraps
            // picture or label in a div that carries the classes.
            if (address && isOlder) {
                return image(address, classes, item.label);
            }

            return `<div class="${classes}">${address ? image(address, '', item.label) : item.label}</div>`;
        });
        const fields = places.map((_, index) => {
            const name = `p${index + 1}`;

            return field(prefix + name, state.answers[name] ?? '0', `place${index + 1}`);
        });
        // Keyed by the number of the place, from 1. The fieldname has to equal the name of the
        // hidden input above, as it ties a drop to the answer that is sent. A position of [40, 40]
        // becomes '40,40'.
        const drops = Object.fromEntries(
            places.map(({ item, at, label }, index) => [
                index + 1,
                { group: groupOf(items[item - 1]), text: label, xy: at.join(), fieldname: `${prefix}p${index + 1}` },
            ]),
        );
        const background = image(urlOf(state, 'ddimageortext', picture), 'dropbackground', 'Background image');

        return `${questionText(text)}<div class="ddarea"><div class="droparea">${background}<div class="dropzones"></div></div>
            <div class="${isOlder ? 'dragitems' : 'draghomes'}">${homes.join('')}</div>${fields.join('')}</div>${
                isOlder
                    ? startOlder('ddimageortext', { drops, readonly: state.isOver })
                    : startNewer('ddimageortext', state, state.isOver, drops)
            }`;
    },
};

type Point = [x: number, y: number];

/**
 * The last part of a circle is a single number, so '420,120;24' gives [420, 120] and [24], in
 * spite of the type. Text that is missing gives no points at all, so a marker that was never
 * placed hits nothing.
 */
const pointsOf = (text = ''): Point[] => (text ? text.split(';').map((point) => point.split(',').map(Number) as Point) : []);

function isInside([x, y]: Point, { shape, coords }: MarkerQuestion['zones'][number]): boolean {
    const points = pointsOf(coords);
    // For a circle, size is the radius and height is undefined; for a rectangle, size is the
    // width. A polygon makes no use of these four.
    const [[left, top], [size, height]] = points;
    switch (shape) {
        case 'circle':
            return Math.hypot(x - left, y - top) <= size;
        case 'rectangle':
            // Edges count as inside: '5,275;110,110' reaches from 5 to 115 across and from 275 to
            // 385 down.
            return x >= left && y >= top && x <= left + size && y <= top + height;
        case 'polygon': {
            // A ray to the right leaves the shape as often as it enters it, unless it begins inside.
            const crossed = points.filter(([x1, y1], index) => {
                // For the first point this is the last one, which closes the shape.
                const [x2, y2] = points.at(index - 1)!;

                // Just the edges with one end above and one below the point's height are counted.
                // A level edge fails that test first, so the division never meets a zero. For
                // 500,325 in the shape 470,300;530,300;560,350;440,350, the slanting sides are met
                // at 455 and 545; only the second lies to the right, so the point is inside.
                return y1 > y !== y2 > y && x < ((x2 - x1) * (y - y1)) / (y2 - y1) + x1;
            });

            return crossed.length % 2 === 1;
        }
    }
}

/**
 * One marker of the right kind within the zone is enough, and others of its kind that lie
 * elsewhere cost nothing.
 */
const isHit = (zone: MarkerQuestion['zones'][number], answers: Answers) =>
    pointsOf(answers[`c${zone.marker}`]).some((point) => isInside(point, zone));

export const markers: Kind<MarkerQuestion> = {
    fields: (question) => question.markers.map((_, index) => `c${index + 1}`),
    // With two zones and only one of them hit, this gives 0.5. There has to be at least one zone,
    // as their number is the divisor.
    mark: ({ zones }, answers) => zones.filter((zone) => isHit(zone, answers)).length / zones.length,
    render({ text, picture, markers: kinds, zones, isOlder }, prefix, state) {
        const classesOfMarker = (index: number) => {
            const { count = 1, isUnlimited } = kinds[index];

            return `choice${index + 1} noofdrags${count}${isUnlimited ? ' infinite' : ''}`;
        };
        const address = urlOf(state, 'ddmarker', picture);
        const homes = kinds.map(
            ({ label }, index) => `<span class="${isOlder ? 'draghome' : 'marker'} ${classesOfMarker(index)}">${label}</span>`,
        );
        const fields = kinds.map((_, index) =>
            field(`${prefix}c${index + 1}`, state.answers[`c${index + 1}`] ?? '', `choices ${classesOfMarker(index)}`),
        );
        // Zones are worked out for display only when isOver is set, which questionRecord also does
        // while a question is halted. Until then the page gets an empty list, so it doesn't reveal
        // where the markers belong.
        const missed = state.isOver ? zones.filter((zone) => !isHit(zone, state.answers)) : [];
        const dropzones = missed.map(({ marker, shape, coords }) => ({ markertext: kinds[marker - 1].label, shape, coords }));
        const wrong = missed.length ? '<div class="wrongparts">The parts that you missed are highlighted.</div>' : '';

        // The older form has the address of the picture in its markup; the newer one leaves the
        // image without a source and hands the address to its script.
        return `${questionText(text)}<div class="ddarea"><div class="droparea">
            ${isOlder ? image(address, 'dropbackground') : '<img class="dropbackground" alt="">'}
            <div class="dropzones"></div><div class="markertexts"></div></div>
            <div class="${isOlder ? 'dragitems' : 'draghomes'}">${homes.join('')}</div></div>${wrong}
            <div class="ddform">${fields.join('')}</div>${
                isOlder
                    ? startOlder('ddmarker', { dropzones, readonly: state.isOver })
                    : startNewer('ddmarker', state, address, state.isOver, dropzones)
            }`;
    },
};

export type DragQuestion = DragTextQuestion | DragPictureQuestion | MarkerQuestion;
