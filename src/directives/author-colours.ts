import { COLOURED } from './coloured';

type Colour = readonly [red: number, green: number, blue: number];

/** What follows the colour around it looks right on any ground. */
const FOLLOWS_TEXT = '[fill="currentcolor" i], [stroke="currentcolor" i], [style*="currentcolor" i]';

/** The lightest ground that the dark palette, or this file, puts behind a text. */
const DARK_GROUND: Colour = [51, 49, 48];

/** What people with weak eyes need to read. */
const READABLE = 4.5;

const SIDES = ['top', 'right', 'bottom', 'left'];

const canvas: { context?: CanvasRenderingContext2D | null } = {};
const known = new Map<string, Colour | undefined>();

/**
 * Authors choose colours for a white page, and word processors write them everywhere. What has any gets its counterparts for the dark
 * palette, which the style sheet takes when that is in use. A strong ground, and all that stands on it, stays as it was made.
 */
export function followPalette(text: ParentNode): void {
    for (const element of text.querySelectorAll<HTMLElement>(COLOURED)) {
        if (element.style && !element.closest('.core-paper, svg, math')) {
            treat(element);
        }
    }
    for (const drawing of text.querySelectorAll('svg')) {
        if (!drawing.closest('.core-paper') && !drawing.matches(FOLLOWS_TEXT) && !drawing.querySelector(FOLLOWS_TEXT)) {
            drawing.classList.add('core-paper', 'core-white-paper');
        }
    }
}

/** Whether an author has chosen the colour of words, or what is behind them. */
export function hasColours(text: ParentNode): boolean {
    return [...text.querySelectorAll<HTMLElement>(COLOURED)].some(
        (element) => !!element.style && (readText(element) || readGround(element) || hasPicture(element)),
    );
}

function treat(element: HTMLElement): void {
    const { style } = element;
    const ground = readGround(element);
    if (hasPicture(element) || (ground && getLightness(ground) < 0.75)) {
        const inherited = element.parentElement?.closest<HTMLElement>('.core-author-text');
        element.classList.add('core-paper');
        element.classList.toggle('core-white-paper', !ground);
        if (inherited) {
            style.setProperty('--core-paper-text', write(readText(inherited)!));
        }

        return;
    }

    const set = (part: string, property: string, value: string) => {
        element.classList.add(`core-author-${part}`);
        style.setProperty(`--core-dark-${part}`, value);
        // The style sheet could not get past it.
        if (style.getPropertyPriority(property)) {
            style.setProperty(property, style.getPropertyValue(property));
        }
    };
    if (ground) {
        set('ground', 'background-color', darken(ground));
    }
    const text = readText(element);
    if (text) {
        set('text', 'color', lighten(text));
    }
    const lines = SIDES.map((side) => readColour(style.getPropertyValue(`border-${side}-color`)));
    if (lines.some(Boolean)) {
        set('line', 'border-color', lines.map((line) => (line ? lighten(line) : 'currentcolor')).join(' '));
    }
}

const readText = (element: HTMLElement) => readColour(element.style.color || element.getAttribute('color'));

const readGround = (element: HTMLElement) => readColour(element.style.backgroundColor || element.getAttribute('bgcolor'));

const hasPicture = ({ style }: HTMLElement) => /url\(|gradient\(/i.test(style.backgroundImage);

/** A colour as it looks on white. Nothing for what leaves it to others, or cannot be seen. */
function readColour(value: string | null): Colour | undefined {
    if (!value || /^(?:transparent|currentcolor|inherit|initial|unset|revert.*|auto)$/i.test(value)) {
        return undefined;
    }
    if (!known.has(value)) {
        if (known.size > 1000) {
            known.clear();
        }
        known.set(value, parse(value));
    }

    return known.get(value);
}

function parse(value: string): Colour | undefined {
    const parts = (/^rgb/i.test(value) ? value : resolve(value)).match(/^rgba?\((.*)\)$/i)?.[1].match(/[\d.]+/g);
    const [red, green, blue, alpha = 1] = parts?.map(Number) ?? [];
    // What depends on a variable stands there as it was typed, so anything may.
    if (!parts || parts.length < 3 || ![red, green, blue].every((part) => part <= 255) || !(alpha >= 0.05 && alpha <= 1)) {
        return undefined;
    }
    const onWhite = (part: number) => part * alpha + 255 * (1 - alpha);

    return [onWhite(red), onWhite(green), onWhite(blue)];
}

/** What the browser makes of a name or a number, as `rgb(...)`. */
function resolve(value: string): string {
    // These follow the palette, but the words around them may not.
    const name = value
        .toLowerCase()
        .replace(/^(?:windowtext|canvastext)$/, '#000')
        .replace(/^(?:window|canvas)$/, '#fff');
    canvas.context ??= document.createElement('canvas').getContext('2d');
    const context = canvas.context;
    if (!context) {
        return '';
    }
    context.fillStyle = '#010203';
    context.fillStyle = /^[\da-f]{6}$/.test(name) ? `#${name}` : name;
    const found = String(context.fillStyle);
    const digits = found.match(/^#(..)(..)(..)$/)?.slice(1);

    return digits && found !== '#010203' ? `rgb(${digits.map((part) => parseInt(part, 16)).join()})` : found;
}

const write = (colour: Colour): string => `rgb(${colour.map(Math.round).join(', ')})`;

const getLightness = (colour: Colour): number => (Math.max(...colour) + Math.min(...colour)) / 510;

function getLuminance(colour: Colour): number {
    const [red, green, blue] = colour.map((part) => (part <= 10 ? part / 3295 : ((part / 255 + 0.055) / 1.055) ** 2.4));

    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const isReadable = (text: Colour): boolean => (getLuminance(text) + 0.05) / (getLuminance(DARK_GROUND) + 0.05) >= READABLE;

/** The same hue as a dark ground. White becomes the page. */
function darken(ground: Colour): string {
    const lightness = getLightness(ground);
    if (lightness > 0.98) {
        return 'transparent';
    }
    const middle = lightness * 255;
    const target = 30 + (1 - lightness) * 60;

    return write(ground.map((part) => target + (part - middle) * 0.3) as unknown as Colour);
}

/** The same hue, light enough to be read on a dark ground. */
function lighten(text: Colour): string {
    if (isReadable(text)) {
        return write(text);
    }
    const lightness = getLightness(text);
    if (lightness < 0.3 && Math.max(...text) - Math.min(...text) < 30) {
        // Black is what a text has anyway.
        return 'var(--ion-text-color)';
    }
    const shift = lightness < 0.5 ? (1 - 2 * lightness) * 255 : 0;
    let light = text.map((part) => Math.min(255, part + shift)) as unknown as Colour;
    while (!isReadable(light)) {
        light = light.map((part) => part + (255 - part) * 0.1 + 1) as unknown as Colour;
    }

    return write(light);
}
