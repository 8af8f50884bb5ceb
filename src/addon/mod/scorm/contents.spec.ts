import { getFirstSco, getScoAround, getScosWithData, getScoStatusIcon, toContents } from './classes/contents';
import { calculateScormGrade, determineAttemptAndMode, getAttemptGrade } from './classes/grades';
import { evalPrerequisites } from './classes/prerequisites';
import type { AddonModScormRecord, AddonModScormScoRecord } from './providers/records';

const sco = (id: number, identifier: string, parent: string, more: Partial<AddonModScormScoRecord> = {}) => ({
    id,
    identifier,
    parent,
    title: identifier,
    organization: 'all',
    launch: 'sco.html',
    scormtype: 'sco',
    ...more,
});
const known = (scoid: number, userdata: Record<string, string>) => [scoid, { scoid, userdata, defaultdata: {} }] as const;

describe('The contents of a package', () => {
    it.each([
        ['one&two', true],
        ['one&amp;two', true],
        ['one&three', false],
        ['one|three', true],
        ['~three', true],
        ['~(one|three)&two', false],
        ['three|one&two', true],
        ['2*{one, two, three}', true],
        ['3*{one, two, three}', false],
        ['one=c', true],
        ['one="completed"', true],
        ['three<>"not attempted"', true],
        ['three&lt;&gt;"not attempted"', true],
        ['unknown<>c', false],
        ['unknown', false],
        ['', false],
    ])('opens after "%s": %s', (text, isOpen) => {
        const statuses = new Map([
            ['one', 'completed'],
            ['two', 'passed'],
            ['three', 'incomplete'],
        ]);
        expect(evalPrerequisites(text, statuses)).toBe(isOpen);
    });

    it.each(['one&', '(one', 'one (two)', '()', '&one'])('makes no sense of "%s"', (text) => {
        expect(() => evalPrerequisites(text, new Map())).toThrow();
    });

    it('stand in their order, with what can be opened', () => {
        const scos = [
            sco(1, 'all', '/', { organization: '', launch: '', scormtype: '' }),
            sco(2, 'one', 'all'),
            sco(3, 'chapter', 'all', { launch: '', scormtype: 'asset' }),
            sco(4, 'two', 'chapter'),
            sco(5, 'spoilt', 'chapter'),
            sco(6, 'hidden', 'all'),
            sco(7, 'last', 'all'),
        ];
        const data = Object.fromEntries([
            known(2, { status: 'completed' }),
            known(3, {}),
            known(4, { status: 'incomplete', 'cmi.core.exit': 'suspend', prerequisites: 'one' }),
            known(5, { prerequisites: 'one&' }),
            known(6, { isvisible: 'false' }),
            known(7, {}),
        ]);
        const contents = toContents(getScosWithData(scos, data, 'all'), 'all');

        expect(contents.map(({ identifier, level }) => `${identifier} ${level}`)).toEqual([
            'one 0',
            'chapter 0',
            'two 1',
            'spoilt 1',
            'hidden 0',
            'last 0',
        ]);
        expect(getFirstSco(contents, 'normal')?.id).toBe(4);
        expect(getFirstSco(contents, 'review')?.id).toBe(2);
        expect(getScoAround(contents, 4, 1)?.id).toBe(7);
        expect(getScoAround(contents, 4, -1)?.id).toBe(2);
        expect(getScoAround(contents, 7, 1)).toBeUndefined();
        expect(getScoStatusIcon(contents[2])).toMatchObject({ isSuspended: true, icon: 'pause-circle-outline' });
    });
});

describe('Attempts', () => {
    const record = (values: Partial<AddonModScormRecord>) => values as AddonModScormRecord;

    it.each([
        ['the number of parts that are done', 0, 2],
        ['the highest score', 1, 90],
        ['the average score', 2, 45],
        ['the sum of the scores', 3, 90],
    ])('are worth %s', (_name, grademethod, grade) => {
        const data = Object.fromEntries([
            known(1, { status: 'passed', score_raw: '90' }),
            known(2, { status: 'completed', score_raw: '0' }),
            known(3, { status: 'failed', score_raw: '' }),
        ]);
        expect(getAttemptGrade(record({ grademethod }), data)).toBe(grade);
    });

    it.each([
        ['the best', 0, 3],
        ['the average', 1, 2],
        ['the first', 2, 3],
        ['the last', 3, 0],
    ])('count as %s', (_name, whatgrade, grade) => {
        const grades = new Map([
            [1, 3],
            [2, 1.6],
            [10, 0],
        ]);
        expect(calculateScormGrade(record({ whatgrade }), grades)).toBe(grade);
        expect(calculateScormGrade(record({ whatgrade }), new Map())).toBe(-1);
    });

    it.each([
        { name: 'the first', attempt: 0, plays: ['normal', 1] },
        { name: 'one that is not complete', attempt: 2, isIncomplete: true, wantsNew: true, plays: ['normal', 2] },
        { name: 'one that is complete', attempt: 2, plays: ['review', 2] },
        { name: 'a new one', attempt: 2, wantsNew: true, plays: ['normal', 3] },
        { name: 'a new one too many', attempt: 2, wantsNew: true, maxattempt: 2, plays: ['review', 2] },
        { name: 'a new one that the site wants', attempt: 2, forcenewattempt: 1, plays: ['normal', 3] },
        { name: 'always a new one', attempt: 2, isIncomplete: true, forcenewattempt: 2, plays: ['normal', 3] },
        { name: 'always a new one, but all are used', attempt: 2, forcenewattempt: 2, maxattempt: 2, plays: ['review', 2] },
        { name: 'a preview', mode: 'browse', attempt: 0, plays: ['browse', 1] },
        { name: 'a preview that the site forbids', mode: 'browse', attempt: 0, hidebrowse: true, plays: ['normal', 1] },
    ] as const)('open as $plays: $name', ({ name: _name, plays, ...given }) => {
        const {
            mode = 'normal',
            attempt,
            wantsNew = false,
            isIncomplete = false,
            ...scorm
        } = given as {
            mode?: 'browse';
            attempt: number;
            wantsNew?: boolean;
            isIncomplete?: boolean;
        };
        const play = determineAttemptAndMode(record(scorm), mode, attempt, wantsNew, isIncomplete);

        expect([play.mode, play.attempt]).toEqual(plays);
    });
});
