import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { getTextDirection } from '@singletons/text-direction';

import { hasPlayerFailed } from './failed-media';

/** What may hold something that changes beside something that does not. */
const BOXES = 'div, section, article, aside, header, footer, main, figure, center, blockquote, details, ul, ol, li, p, span';

/** What somebody fills in follows each answer of the site to the letter. */
const CONTROLS = 'input, select, textarea, button';

/** What nobody sees: sites give their players other names in each answer, and their files other keys. */
const UNSEEN = /^(?:id|for|headers|usemap|aria-(?:labelledby|describedby|controls|owns))$/;
const KEYS = /([?&;]token=)[^&#;]*|(\/tokenpluginfile\.php\/)[^/]*/g;

/** A node of new content, and the element of the page that stays in its place. */
type Kept = Map<Node, Element>;

/**
 * What a text shows. In a newer version of it everything that looks the same stays the same element: a film plays on, a selection stays,
 * and nothing moves.
 */
export class CoreShownText {
    private html = '';
    /** All elements of the text as its author wrote it, in their order, as they stand in the page. */
    private elements: Element[] = [];

    constructor(private readonly host: HTMLElement) {}

    /**
     * Takes out of new content what is in the page already, so that nobody treats or loads it again.
     *
     * @param html What the content was made of.
     * @returns Puts the rest into the page, but not while somebody hears, watches or selects what would go. It gives whether it has done so:
     * by then there may be a newer text.
     */
    follow(html: string, content: HTMLElement): (isNewest: () => boolean) => Promise<boolean> {
        const kept: Kept = new Map();
        const direction = getTextDirection(content);
        // Code is read from the left among Arabic words too: its lines would begin with what ends them.
        for (const code of content.querySelectorAll<HTMLElement>(':is(code, pre):not([dir])')) {
            code.dir = getTextDirection(code) === 'rtl' ? 'rtl' : 'ltr';
        }
        const elements: Element[] = [...content.querySelectorAll('*')];
        if (this.elements.length && !content.querySelector(CONTROLS) && !this.host.querySelector(CONTROLS)) {
            const [before, shown] = read(this.html, this.elements);
            const [next, made] = read(html, elements);
            const places = new Map(elements.map((element, place) => [element, place]));
            const keep = (old: Element, fresh: Element): void => {
                elements[places.get(made.get(fresh)!)!] = shown.get(old)!;
            };
            const pair = (old: ParentNode, fresh: ParentNode, parent: Element): void => {
                const known = [...old.children].filter((child) => stands(shown.get(child), parent));
                for (const [was, is, isSame] of align(known, [...fresh.children])) {
                    const element = made.get(is)!;
                    if (isSame) {
                        const inner = is.querySelectorAll('*');
                        [...was.querySelectorAll('*')].forEach((child, place) => keep(child, inner[place]));
                        const mark = document.createComment('');
                        element.replaceWith(mark);
                        kept.set(mark, shown.get(was)!);
                    } else {
                        kept.set(element, shown.get(was)!);
                        pair(was, is, shown.get(was)!);
                    }
                    keep(was, is);
                }
            };
            pair(before, next, this.host);
        }

        return async (isNewest) => {
            const getChanges = () => compare(this.host, content, kept, this.host.querySelector(':scope > .core-show-more'));
            let changes = getChanges();
            while (!content.querySelector(CONTROLS) && changes.gone.some(isInUse)) {
                await this.waitForUse();
                if (!isNewest()) {
                    return false;
                }
                changes = getChanges();
            }
            changes.steps.forEach((step) => step());
            this.host.dir = direction;
            this.html = html;
            this.elements = elements;

            return true;
        };
    }

    /** Until it may have ended. */
    private waitForUse(): Promise<void> {
        return new Promise((resolve) => {
            const ends = new AbortController();
            const end = (): void => {
                ends.abort();
                resolve();
            };
            const options = { capture: true, signal: ends.signal };
            ['pause', 'ended'].forEach((type) => this.host.addEventListener(type, end, options));
            document.addEventListener('selectionchange', end, options);
        });
    }
}

/** The text as it was written, and which element of the page, or of what is to come there, was made of which of its elements. */
function read(html: string, elements: Element[]): [DocumentFragment, Map<Element, Element>] {
    const source = CoreHtmlCleaner.cleanToFragment(html);

    return [source, new Map([...source.querySelectorAll('*')].map((element, place) => [element, elements[place]]))];
}

/** The child of a part of the page in which an element stands, if it does. */
function findTop(element: Element | undefined, page: Element): Element | undefined {
    let top = element;
    while (top && top.parentNode !== page) {
        top = top.parentElement ?? undefined;
    }

    return top;
}

/** Whether an element is still in its place, and shares it with no other text, as the lines of a formula do that waits to be typeset. */
function stands(element: Element | undefined, page: Element): boolean {
    const top = findTop(element, page);

    return !!top && (top === element || top.textContent === element!.textContent);
}

/** Finds which elements follow which, in their order, and whether they look the same. Of the others only boxes are told, to look into. */
function align(before: Element[], next: Element[]): Array<[Element, Element, boolean]> {
    const pairs: Array<[Element, Element, boolean]> = [];
    const places = Map.groupBy(before.keys(), (place) => look(before[place]));
    let [lastOld, lastNew] = [0, 0];
    const pairBoxes = (endOld: number, endNew: number): void => {
        for (; lastNew < endNew; lastNew++) {
            const box = next[lastNew];
            const place = before.findIndex(
                (old, index) => index >= lastOld && index < endOld && box.matches(BOXES) && lookAlone(old) === lookAlone(box),
            );
            if (place >= 0) {
                pairs.push([before[place], box, false]);
                lastOld = place + 1;
            }
        }
    };
    next.forEach((element, index) => {
        const place = places.get(look(element))?.find((known) => known >= lastOld);
        if (place !== undefined) {
            pairBoxes(place, index);
            pairs.push([before[place], element, true]);
            [lastOld, lastNew] = [place + 1, index + 1];
        }
    });
    pairBoxes(before.length, next.length);

    return pairs;
}

/** What people see of an element. */
function look(element: Element): string {
    const inside = Array.from(element.childNodes, (node) => (node instanceof Element ? look(node) : (node.textContent ?? '')));

    return `${lookAlone(element)}${inside.join('')}</>`;
}

function lookAlone(element: Element): string {
    // Drawings find their parts by names, which are new in each version of a text. Nobody would see what refers to an old part.
    const unseen = element instanceof SVGElement ? undefined : UNSEEN;
    const seen = Array.from(element.attributes, ({ name, value }) =>
        unseen?.test(name) ? '' : `${name}=${value.replace(KEYS, '$1$2')}`,
    );

    return `<${element.localName} ${seen.filter(Boolean).sort().join('\n')}>`;
}

/**
 * How a part of the page becomes what was made for it, and which nodes go.
 *
 * @param last What stands behind the text.
 */
function compare(
    page: Element,
    content: Element,
    kept: Kept,
    last: ChildNode | null = null,
): { steps: (() => void)[]; gone: Node[] } {
    const steps: (() => void)[] = [];
    const gone: Node[] = [];
    let place = page.firstChild;
    const removeUntil = (end: ChildNode | null): void => {
        for (; place && place !== end; place = place.nextSibling) {
            const node = place;
            gone.push(node);
            steps.push(() => node.remove());
        }
    };
    for (const node of content.childNodes) {
        const element = kept.get(node);
        if (element) {
            // What was put around it stays too.
            const top = findTop(element, page)!;
            removeUntil(top);
            place = top.nextSibling;
            if (node instanceof Element) {
                const inside = compare(element, node, kept);
                steps.push(...inside.steps);
                gone.push(...inside.gone);
            }
        } else if (node instanceof Text && place instanceof Text && node.data === place.data) {
            place = place.nextSibling;
        } else {
            const before = place;
            steps.push(() => page.insertBefore(node, before));
        }
    }
    removeUntil(last);

    return { steps, gone };
}

/** Whether somebody hears or watches it, or has selected something of it. */
function isInUse(node: Node): boolean {
    const selection = document.getSelection();
    const players = node instanceof Element ? [node, ...node.querySelectorAll('audio, video')] : [];

    return (
        players.some((player) => player instanceof HTMLMediaElement && isFollowed(player)) ||
        (!!selection && !selection.isCollapsed && selection.containsNode(node, true))
    );
}

/** A film that moves for ever without a sound is a picture: what waits for its end would never come. */
const isFollowed = (player: HTMLMediaElement): boolean =>
    !player.paused && !player.ended && !(player.loop && player.muted) && !hasPlayerFailed(player);
