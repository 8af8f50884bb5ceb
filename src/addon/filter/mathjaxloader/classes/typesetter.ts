// The library that typesets formulas: 450 kB, so this file is imported when a text holds one, and not before.
import { MathJaxMhchemFontExtension } from '@mathjax/mathjax-mhchem-font-extension/js/svg.js';
import { MathJaxNewcmFont } from '@mathjax/mathjax-newcm-font/js/svg.js';
import { AssistiveMmlHandler } from '@mathjax/src/js/a11y/assistive-mml.js';
import { browserAdaptor } from '@mathjax/src/js/adaptors/browserAdaptor.js';
import { HTMLHandler } from '@mathjax/src/js/handlers/html/HTMLHandler.js';
import '@mathjax/src/js/input/tex/ams/AmsConfiguration.js';
import '@mathjax/src/js/input/tex/amscd/AmsCdConfiguration.js';
import '@mathjax/src/js/input/tex/base/BaseConfiguration.js';
import '@mathjax/src/js/input/tex/bbox/BboxConfiguration.js';
import '@mathjax/src/js/input/tex/boldsymbol/BoldsymbolConfiguration.js';
import '@mathjax/src/js/input/tex/braket/BraketConfiguration.js';
import '@mathjax/src/js/input/tex/cancel/CancelConfiguration.js';
import '@mathjax/src/js/input/tex/color/ColorConfiguration.js';
import '@mathjax/src/js/input/tex/configmacros/ConfigMacrosConfiguration.js';
import '@mathjax/src/js/input/tex/enclose/EncloseConfiguration.js';
import '@mathjax/src/js/input/tex/extpfeil/ExtpfeilConfiguration.js';
import '@mathjax/src/js/input/tex/gensymb/GensymbConfiguration.js';
import '@mathjax/src/js/input/tex/html/HtmlConfiguration.js';
import '@mathjax/src/js/input/tex/mhchem/MhchemConfiguration.js';
import '@mathjax/src/js/input/tex/newcommand/NewcommandConfiguration.js';
import '@mathjax/src/js/input/tex/noundefined/NoUndefinedConfiguration.js';
import '@mathjax/src/js/input/tex/textmacros/TextMacrosConfiguration.js';
import '@mathjax/src/js/input/tex/unicode/UnicodeConfiguration.js';
import '@mathjax/src/js/input/tex/units/UnitsConfiguration.js';
import { TeX } from '@mathjax/src/js/input/tex.js';
import { mathjax } from '@mathjax/src/js/mathjax.js';
import { SVG } from '@mathjax/src/js/output/svg.js';
import { SafeHandler } from '@mathjax/src/js/ui/safe/SafeHandler.js';

import { keepTrying } from '@singletons/fetch-once';

import type { AddonFilterMarkedFormula } from './formula-marker';

/** Signs that few formulas need, in files of their own. Letters of other scripts come from the fonts of the device. */
const fontPieces: Record<string, () => Promise<unknown>> = {
    accents: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/accents.js'),
    arrows: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/arrows.js'),
    calligraphic: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/calligraphic.js'),
    'double-struck': () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/double-struck.js'),
    fraktur: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/fraktur.js'),
    marrows: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/marrows.js'),
    math: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/math.js'),
    monospace: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/monospace.js'),
    mshapes: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/mshapes.js'),
    'sans-serif-r': () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/sans-serif-r.js'),
    script: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/script.js'),
    shapes: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/shapes.js'),
    symbols: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/symbols.js'),
    variants: () => import('@mathjax/mathjax-newcm-font/js/svg/dynamic/variants.js'),
};

const packages = [
    'base',
    'ams',
    'amscd',
    'bbox',
    'boldsymbol',
    'braket',
    'cancel',
    'color',
    'configmacros',
    'enclose',
    'extpfeil',
    'gensymb',
    'html',
    'mhchem',
    'newcommand',
    'noundefined',
    'textmacros',
    'unicode',
    'units',
];

/** A formula higher or wider than this is no formula, but a way to hide the rest of the page. In widths of an "x". */
const MAX_SIZE = 400;

/**
 * How many parts a formula may have, and all of a text. What an author defines can be repeated without end in a few characters, and
 * nothing can stop a formula that is being typeset. The longest that people write have some hundred parts.
 */
const MAX_PARTS = 3000;
const MAX_PARTS_OF_TEXT = 50_000;

/** How often a piece is asked for while its formula waits. */
const PIECE_TRIES = 4;

/** The pieces that did not come. */
const missed = new Set<string>();

mathjax.asyncLoad = async (path: string) => {
    const name = path.split('/').at(-1)!.replace('.js', '');
    try {
        await (fontPieces[name] && keepTrying(fontPieces[name], (_, tries) => tries === PIECE_TRIES));
    } catch (error) {
        missed.add(name);
        throw error;
    }
};
MathJaxNewcmFont.addExtension(MathJaxMhchemFontExtension);
mathjax.handlers.register(SafeHandler(AssistiveMmlHandler(new HTMLHandler(browserAdaptor()))));

const makeOutput = (): SVG<HTMLElement, Text, Document> =>
    new SVG({ fontData: MathJaxNewcmFont, displayOverflow: 'linebreak', mtextInheritFont: true });

let lastOutput = makeOutput();

/** The library never asks again for a piece of a font that has failed. A font that is made anew does. */
function getOutput(): SVG<HTMLElement, Text, Document> {
    if (missed.size) {
        missed.forEach((name) => Object.assign(MathJaxNewcmFont['dynamicFiles'][name], { failed: false, promise: null }));
        missed.clear();
        lastOutput = makeOutput();
    }

    return lastOutput;
}

/** Typesets the formulas of one text. What an author defines in one of them holds for the rest, and for no other text. */
export class AddonFilterTypesetter {
    private readonly output = getOutput();
    private readonly input = new TeX<HTMLElement, Text, Document>({
        packages,
        // Pages of old ask for packages that are all here.
        macros: { require: ['', 1] },
        maxBuffer: 20000,
        maxMacros: 2000,
        formatError: (_input: unknown, error: Error) => {
            throw error;
        },
    });
    private readonly page = mathjax.document(document, {
        InputJax: this.input,
        OutputJax: this.output,
        safeOptions: { allow: { URLs: 'none', classes: 'none', cssIDs: 'none' } },
    });

    private parts = 0;
    private partsOfText = 0;

    constructor() {
        const factory = this.input.parseOptions.nodeFactory;
        const create = factory.create.bind(factory);
        factory.create = (kind, ...rest) => {
            if (kind === 'node' && (++this.parts > MAX_PARTS || ++this.partsOfText > MAX_PARTS_OF_TEXT)) {
                throw new Error('The formula has too many parts.');
            }

            return create(kind, ...rest);
        };
    }

    /** Puts a formula into the place of its source. Fails, and leaves the source, if it is broken. */
    async typeset({ element, tex, isDisplay }: AddonFilterMarkedFormula): Promise<void> {
        this.parts = 0;
        const formula: HTMLElement = await this.page.convertPromise(tex, this.output.getMetricsFor(element, isDisplay));
        const drawing = formula.querySelector('svg');
        if (Math.max(...['width', 'height'].map((side) => parseFloat(drawing?.getAttribute(side) ?? ''))) > MAX_SIZE) {
            throw new Error('The formula is too large.');
        }

        // Whoever copies the text gets what its author wrote.
        const source = document.createElement('span');
        source.className = 'core-formula-source';
        source.setAttribute('aria-hidden', 'true');
        source.textContent = element.dataset['tex'] ?? '';
        element.replaceChildren(formula, source);
        const styles = this.output.styleSheet(this.page);
        if (!styles.isConnected) {
            document.head.append(styles);
        }
    }
}
