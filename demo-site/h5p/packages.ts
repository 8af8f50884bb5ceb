// Packages of interactive content, packed as an authoring tool packs them.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { strToU8, zipSync, type Zippable } from 'fflate';

import type { Attachment } from '../school/build.ts';

const folder = join(import.meta.dirname, 'libraries');

interface PackageOptions {
    /** Files of the content, by their path in it. */
    files?: Record<string, Uint8Array | string>;
    /** The patch version of the library that all others share. */
    kitPatch?: number;
    /** Further files of the archive; they take the place of others. */
    more?: Record<string, Uint8Array | string>;
}

const bytes = (value: Uint8Array | string) => (typeof value === 'string' ? strToU8(value) : value);

function libraryFiles(name: string): [string, Uint8Array][] {
    return readdirSync(join(folder, name), { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => {
            const file = join(entry.parentPath, entry.name);

            return [file.slice(folder.length + 1).replaceAll('\\', '/'), new Uint8Array(readFileSync(file))];
        });
}

/** @param libraries Machine names; the first one runs the content. */
export function buildPackage(title: string, libraries: string[], content: unknown, options: PackageOptions = {}): Buffer {
    const { files = {}, kitPatch = 1, more = {} } = options;
    const used = [...libraries, 'Demo.Kit'];
    const entries: Record<string, Uint8Array> = {
        'h5p.json': strToU8(
            JSON.stringify({
                title,
                language: 'en',
                mainLibrary: libraries[0],
                embedTypes: ['iframe'],
                license: 'U',
                preloadedDependencies: used.map((machineName) => ({ machineName, majorVersion: 1, minorVersion: 0 })),
            }),
        ),
        'content/content.json': strToU8(JSON.stringify(content)),
        ...Object.fromEntries(Object.entries(files).map(([name, data]) => [`content/${name}`, bytes(data)])),
        ...Object.fromEntries(used.flatMap((name) => libraryFiles(`${name}-1.0`))),
    };
    if (kitPatch > 1) {
        const change = (name: string, from: string, to: string) =>
            (entries[name] = strToU8(new TextDecoder().decode(entries[name]).replace(from, to)));
        change('Demo.Kit-1.0/library.json', '"patchVersion": 1', `"patchVersion": ${kitPatch}`);
        change('Demo.Kit-1.0/kit.js', 'patch: 1', `patch: ${kitPatch}`);
    }
    for (const [name, data] of Object.entries(more)) {
        entries[name] = bytes(data);
    }
    // Films are packed already, and can be wound forward only if they lie there as they are.
    const zip: Zippable = Object.fromEntries(
        Object.entries(entries).map(([name, data]) => [name, [data, { level: /\.(webm|png|jpg)$/.test(name) ? 0 : 6 }]]),
    );

    return Buffer.from(zipSync(zip));
}

export const choice = (question: string, answers: Record<string, boolean>) => ({
    question: `<p>${question}</p>`,
    kind: Object.values(answers).filter(Boolean).length > 1 ? 'multi' : 'single',
    check: 'Check',
    answers: Object.entries(answers).map(([text, correct]) => ({ text, correct })),
});

const within = (params: unknown, title: string, number: number) => ({
    library: 'Demo.Choice 1.0',
    params,
    subContentId: `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`,
    metadata: { title, contentType: 'Choice', license: 'U' },
});

const moon = choice('What pulls the water up?', { 'The moon': true, 'The wind': false, 'The fish': false });
const birds = choice('Which of these live on the shore?', { Oystercatcher: true, Penguin: false, Turnstone: true });
const drawing = (colour: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="150"><rect width="240" height="150" rx="12" fill="${colour}"/></svg>`;
const h5p = (name: string, content: Buffer): Attachment => ({ name, mimetype: 'application/zip.h5p', content });

export const exercisePackage = h5p('exercise.h5p', buildPackage('What pulls the water?', ['Demo.Choice'], moon));

export const questionsPackage = h5p(
    'questions.h5p',
    buildPackage('Tides and birds', ['Demo.Set', 'Demo.Choice'], {
        questions: [within(moon, 'The moon', 1), within(birds, 'Birds', 2)],
        pass: 50,
    }),
);

export const filmPackage = h5p(
    'film.h5p',
    buildPackage(
        'The tide comes in',
        ['Demo.Film', 'Demo.Choice'],
        {
            film: [{ path: 'videos/tides.webm', mime: 'video/webm', copyright: { license: 'U' } }],
            stops: [
                { time: 0.5, action: within(moon, 'The moon', 1) },
                { time: 1, action: within(birds, 'Birds', 2) },
            ],
        },
        {
            files: { 'videos/tides.webm': new Uint8Array(readFileSync(join(folder, '../../school/films/tides.webm'))) },
            kitPatch: 2,
        },
    ),
);

export const cardsPackage = h5p(
    'cards.h5p',
    buildPackage(
        'Colours of the sea',
        ['Demo.Cards'],
        {
            cards: ['teal', 'navy'].map((colour) => ({
                image: { path: `images/${colour}.svg`, mime: 'image/svg+xml', width: 240, height: 150 },
                front: 'Which colour is this?',
                back: colour,
            })),
        },
        { files: { 'images/teal.svg': drawing('teal'), 'images/navy.svg': drawing('navy') } },
    ),
);
