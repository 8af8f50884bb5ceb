import { offerScorm12 } from './scorm-12';

type Api = Record<string, (...values: unknown[]) => string>;

/** Begins an object that knows some values, and notes what it changes. */
function begin(values: Record<string, string> = {}) {
    const player = new EventTarget() as EventTarget & { API: Api };
    const changed: Record<string, string> = {};
    const known = { 'cmi.core.lesson_mode': 'normal', 'cmi.core.credit': 'credit', ...values };
    const data = {
        object: '3/41/',
        // Of another object, whose window was closed.
        '3/40/cmi.core.lesson_location': 'elsewhere',
        ...Object.fromEntries(Object.entries(known).map(([name, value]) => [`3/41/${name}`, value])),
    };
    const change = (name: string, value: string) => {
        if (name !== 'changed') {
            changed[name.replace('3/41/', '')] = value;
        }
    };
    offerScorm12(player as never, { data, change });
    const call = (name: string, ...given: unknown[]) => player.API[`LMS${name}`](...given);
    const set = (name: string, value: unknown) => call('SetValue', name, value);

    return { player, changed, call, set, get: (name: string) => call('GetValue', name) };
}

describe('SCORM 1.2', () => {
    beforeEach(() => void vi.useFakeTimers());
    afterEach(() => void vi.useRealTimers());

    it('answers each call with its result and its error', () => {
        const { call } = begin({ 'cmi.suspend_data': 'page=2', 'cmi.interactions_0.id': 'first' });
        const calls: [call: [string, ...unknown[]], result: string, error: number][] = [
            [['GetValue', 'cmi.suspend_data'], '', 301],
            [['SetValue', 'cmi.suspend_data', 'x'], 'false', 301],
            [['Commit', ''], 'false', 301],
            [['Initialize', 'x'], 'false', 201],
            [['Initialize', ''], 'true', 0],
            [['Initialize', ''], 'false', 101],
            [['GetValue', 'cmi.suspend_data'], 'page=2', 0],
            [['GetValue', 'cmi.core.lesson_location'], '', 0],
            [['GetValue', 'cmi.core.lesson_status'], 'not attempted', 0],
            [['GetValue', 'cmi.core.total_time'], '00:00:00', 0],
            [['GetValue', 'cmi.core.score._children'], 'raw,min,max', 0],
            [['GetValue', 'cmi.interactions._count'], '1', 0],
            [['GetValue', 'cmi.core.exit'], '', 404],
            [['GetValue', 'cmi.suspend_data._children'], '', 202],
            [['GetValue', 'cmi.suspend_data._count'], '', 203],
            [['GetValue', 'cmi.nothing'], '', 201],
            [['GetValue', ''], '', 201],
            [['SetValue', 'cmi.core.score.raw', 85.5], 'true', 0],
            [['SetValue', 'cmi.core.score.raw', 101], 'false', 405],
            [['SetValue', 'cmi.core.lesson_status', 'done'], 'false', 405],
            [['SetValue', 'cmi.core.student_name', 'Me'], 'false', 403],
            [['SetValue', 'cmi.core._children', 'x'], 'false', 402],
            [['SetValue', 'cmi.suspend_data', 'x'.repeat(64_001)], 'false', 405],
            [['SetValue', 'cmi.student_preference.language', 'x'.repeat(256)], 'false', 405],
            [['SetValue', 'cmi.interactions.2.id', 'third'], 'false', 201],
            [['SetValue', 'cmi.interactions.1.id', 'second'], 'true', 0],
            [['GetValue', 'cmi.interactions._count'], '2', 0],
            [['Commit', 'x'], 'false', 201],
            [['Finish', ''], 'true', 0],
            [['Finish', ''], 'false', 301],
        ];
        const answers = calls.map(([given]) => [given, call(...given), Number(call('GetLastError'))]);

        expect(answers).toEqual(calls);
        expect(call('GetErrorString', 405)).toBe('Incorrect data type');
    });

    it('hands on what has changed, in the names of the site, once', () => {
        const { call, changed, set } = begin({ 'cmi.core.lesson_location': '1', 'cmi.core.total_time': '00:59:59.50' });
        call('Initialize', '');
        set('cmi.core.lesson_location', 1);
        set('cmi.interactions.0.objectives.0.id', 'adding');
        set('cmi.core.session_time', '00:00:00.5');
        expect(changed).toEqual({});
        call('Commit', '');
        expect(changed).toEqual({ 'cmi.interactions_0.objectives_0.id': 'adding' });

        set('nav.event', 'continue');
        call('Finish', '');
        expect(changed).toMatchObject({ 'cmi.core.total_time': '01:00:00', 'cmi.core.lesson_status': 'completed' });
        expect(changed['finished']).toMatch(/^\d+ continue$/);
        expect(Object.keys(changed)).toHaveLength(4);
    });

    it('loses no texts of packages that write more than the standard allows', () => {
        const { call, changed, set } = begin();
        call('Initialize', '');
        const written = { 'cmi.suspend_data': 'x'.repeat(30_000), 'cmi.core.lesson_location': 'y'.repeat(400) };
        Object.entries(written).forEach(([name, value]) => expect(set(name, value)).toBe('true'));
        call('Commit', '');
        expect(changed).toMatchObject(written);
    });

    it('loses nothing of packages that never commit', () => {
        const { call, changed, player, set } = begin();
        call('Initialize', '');
        set('cmi.core.lesson_location', '2');
        vi.advanceTimersByTime(10_000);
        expect(changed['cmi.core.lesson_location']).toBe('2');

        for (const [event, place] of [
            ['visibilitychange', '3'],
            ['pagehide', '4'],
        ]) {
            set('cmi.core.lesson_location', place);
            player.dispatchEvent(new Event(event));
            expect(changed['cmi.core.lesson_location']).toBe(place);
        }
        // The package speaks after the player has heard that the window closes.
        set('cmi.core.lesson_location', '5');
        expect(changed['cmi.core.lesson_location']).toBe('5');
    });

    it.each([
        { score: 79.5, status: 'completed', exit: '', becomes: 'failed' },
        { score: 80, status: 'failed', exit: '', becomes: 'passed' },
        { score: undefined, status: 'failed', exit: '', becomes: 'failed' },
        { score: 20, status: 'incomplete', exit: 'suspend', becomes: 'incomplete' },
    ])(
        'judges a score of $score with the status $status and the exit "$exit" as $becomes',
        ({ score, status, exit, becomes }) => {
            const { call, changed, set } = begin({ 'cmi.student_data.mastery_score': '80' });
            call('Initialize', '');
            if (score !== undefined) {
                set('cmi.core.score.raw', score);
            }
            set('cmi.core.lesson_status', status);
            set('cmi.core.exit', exit);
            call('Finish', '');

            expect(changed['cmi.core.lesson_status']).toBe(becomes);
        },
    );

    it.each([
        { mode: 'review', before: 'passed', changes: ['finished'] },
        { mode: 'browse', before: 'incomplete', changes: ['browsed', 'finished'] },
        { mode: 'browse', before: '', changes: ['browsed', 'finished'] },
    ])('changes nothing in the mode $mode after "$before" but $changes', ({ mode, before, changes }) => {
        const { call, changed, get, set } = begin({ 'cmi.core.lesson_mode': mode, 'cmi.core.lesson_status': before });
        call('Initialize', '');
        set('cmi.core.lesson_status', 'failed');
        set('cmi.core.score.raw', 10);
        expect(get('cmi.core.score.raw')).toBe('10');
        call('Commit', '');
        call('Finish', '');

        expect(Object.keys(changed).sort()).toEqual(changes);
    });
});
