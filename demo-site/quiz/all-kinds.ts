/*
 * Sets out sample questions of many kinds as four pages, each inner array being one page, which
 * the bank offers as a quiz of its own. The drawings are made once, when the module loads, and
 * several questions share them, so a change to a drawing moves the ground under each question that
 * uses it. Places and zones are given in pixels of those drawings and have to be kept in step with
 * their shapes by hand. Numbers of items and markers count from 1, whereas the right choices of a
 * multichoice question count from 0.
 */
import { drawing } from '../school/drawings.ts';
import type { Question } from './questions.ts';

/** A slope from dry rock into the sea, 720 by 360. */
const slope = drawing(
    'slope.svg',
    720,
    360,
    '<rect width="720" height="360" fill="#dff1f5"/><path d="M0 70 L180 110 L360 190 L540 260 L720 330 V360 H0Z" fill="#b59f84"/>' +
        '<path d="M330 178 H720 V330 L540 260 L360 190Z" fill="#2f8f9d" opacity=".55"/><circle cx="640" cy="56" r="30" fill="#f2b35b"/>',
);

/** Earth, moon and sun, 600 by 400. */
const sky = drawing(
    'sky.svg',
    600,
    400,
    '<rect width="600" height="400" fill="#14213d"/><circle cx="300" cy="200" r="44" fill="#3a86c8"/>' +
        '<circle cx="420" cy="120" r="18" fill="#e5e5e5"/><circle cx="60" cy="330" r="50" fill="#fca311"/>' +
        '<path d="M470 300l60 0l30 50l-120 0z" fill="#4f9d69"/>',
);

/**
 * Draws an outline on a white card of 80 by 60, so the path has to stay within those bounds, with
 * some room for its stroke of 4. The name becomes the file name, and the drag questions look for a
 * picture that the site already has by that name alone. Two creatures of one name would therefore
 * both show whichever was stored first. The path goes into the markup as it is, so it can't
 * contain a double quote.
 */
const creature = (name: string, path: string) =>
    drawing(
        `${name}.svg`,
        80,
        60,
        `<rect width="80" height="60" rx="8" fill="#fff"/><path d="${path}" fill="none" stroke="#7a3b2e" stroke-width="4"/>`,
    );
/**
 * The body runs from 22,34 to 58,34 and back, its second curve mirroring the control point of the
 * first. Claws and legs are pairs mirrored about x = 40, the middle of the card: one claw ends at
 * 10,20 and the other at 70,20. To move one of them, change its partner too.
 */
const crab = creature('crab', 'M22 34q18-16 36 0t-36 0M22 30l-12-10M58 30l12-10M26 42l-10 10M54 42l10 10');
/**
 * The foot and neck come first, then the shell as one winding line. The pairs of numbers after the
 * t repeat that command without its letter, so the line goes from 36,20 to 24,40, then 40,44, then
 * 36,32. Each of these curves takes its bend from the one before, so a change to an early pair
 * reshapes the rest of the shell.
 */
const snail = creature('snail', 'M12 46h50q8-14-2-18M50 46q6-26-14-26t-12 20 16 4-4-12');

/** One question of every kind that there is. Older ones come as sites of former years sent them. */
export const allKinds: Question[][] = [
    [
        { type: 'description', text: '<p>One question of every kind. Nothing here counts.</p>' },
        { type: 'multichoice', text: '<p>Which of these is a snail?</p>', choices: ['Limpet', 'Crab', 'Kelp'], right: [0] },
        { type: 'truefalse', text: '<p>A limpet always comes home.</p>', right: true },
        { type: 'shortanswer', text: '<p>What do crabs walk on?</p>', right: ['legs', 'ten legs'] },
        { type: 'numerical', text: '<p>How many legs has a crab?</p>', right: 10 },
        {
            type: 'match',
            text: '<p>Who eats what?</p>',
            pairs: [
                ['Limpet', 'Algae'],
                ['Starfish', 'Mussels'],
            ],
        },
        { type: 'gapselect', text: '<p>After the [[1]] comes the [[2]].</p>', words: ['ebb', 'flood'] },
    ],
    [
        {
            type: 'calculated',
            text: '<p>A boat makes 6 km in 2 hours. How fast is it?</p>',
            right: 3,
            tolerance: 0.01,
            units: ['km/h', 'm/s'],
        },
        { type: 'calculatedsimple', text: '<p>The tide rises 4 m in 6 hours. How many metres is that in 3 hours?</p>', right: 2 },
        { type: 'calculatedmulti', text: '<p>How long is 1 sea mile?</p>', choices: ['1000 m', '1852 m'], right: [1] },
        {
            type: 'randomsamatch',
            text: '<p>What is it called?</p>',
            pairs: [
                ['The highest tide', 'Spring tide'],
                ['The lowest tide', 'Neap tide'],
            ],
        },
        {
            type: 'multianswer',
            text: '<p>The [[1]] is [[2]].</p>',
            parts: ['sea', ['salty', 'sweet']],
        },
    ],
    [
        {
            type: 'ddwtos',
            text: '<p>Water is [[1]], and the salt of the sea is mostly [[2]]. It is [[3]] in the Baltic, and [[3]] in a river.</p>',
            items: [
                // As editors wrote it that escaped what authors typed.
                { label: 'H&lt;sub&gt;2&lt;/sub&gt;O' },
                { label: 'NaCl' },
                { label: 'rare', group: 2, isUnlimited: true },
                { label: 'much more than you would ever have thought', group: 2 },
            ],
        },
        {
            type: 'ddimageortext',
            text: '<p>Who lives where?</p>',
            picture: slope,
            items: [
                { label: 'Lichen' },
                { label: 'Kelp' },
                { label: 'Crab', picture: crab, group: 2 },
                { label: 'Snail', picture: snail, group: 2 },
            ],
            places: [
                { item: 1, at: [40, 40], label: 'Dry rock' },
                { item: 2, at: [560, 280], label: 'Under water' },
                { item: 3, at: [400, 110], label: 'In the surf' },
            ],
        },
        {
            type: 'ddimageortext',
            isOlder: true,
            text: '<p>The same once more.</p>',
            picture: slope,
            items: [
                { label: 'Crab', picture: crab, isUnlimited: true },
                { label: 'Snail', picture: snail },
            ],
            places: [
                { item: 1, at: [60, 100], label: 'Up' },
                { item: 1, at: [520, 180], label: 'Down' },
            ],
        },
        {
            type: 'ddmarker',
            text: '<p>Where is what pulls at the sea?</p>',
            picture: sky,
            markers: [{ label: 'Moon' }, { label: 'Sun' }, { label: 'Planet', isUnlimited: true }],
            zones: [
                { marker: 1, shape: 'circle', coords: '420,120;24' },
                { marker: 2, shape: 'rectangle', coords: '5,275;110,110' },
            ],
        },
        {
            type: 'ddmarker',
            isOlder: true,
            text: '<p>And where is the land?</p>',
            picture: sky,
            markers: [{ label: 'Land', count: 2 }],
            zones: [{ marker: 1, shape: 'polygon', coords: '470,300;530,300;560,350;440,350' }],
        },
    ],
    [
        { type: 'essay', text: '<p>What did you like best?</p>', format: 'editorfilepicker', attachments: 2 },
        { type: 'essay', text: '<p>Write a line of a program.</p>', format: 'monospaced' },
        { type: 'essay', text: '<p>What would you do otherwise?</p>', isOlder: true },
    ],
];
