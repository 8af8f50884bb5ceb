import type { InterfaceStore } from './interfaces';
import { MOVED, MOVES } from './moves';

// The names that the app hands over lead with the attempt and the object: "3/41/cmi.core.exit". `data.object` is the lead of the one
// that plays, "3/41/". What was not confirmed comes back when the package is played next, and that may be another object.

/**
 * Packages write more into a text than the 255 or 4096 characters of the standard, and few notice a refusal: the learner would begin
 * anew next time.
 */
const LONGEST_TEXT = 64_000;

const text = (longest: number) => ({ test: (value: string) => value.length <= longest });
const identifier = /^[\x21-\x7e]{0,255}$/;
const score = /^(0?\d{0,2}(\.\d*)?|100(\.0*)?)$/;
const span = /^\d{2,4}:\d\d:\d\d(\.\d\d?)?$/;
const readOnly = null;

/** What the elements take. Every index is written "n". */
const types: [Pick<RegExp, 'test'> | null, ...string[]][] = [
    [readOnly, 'cmi.core.student_id', 'cmi.core.student_name', 'cmi.core.credit', 'cmi.core.entry', 'cmi.core.total_time'],
    [readOnly, 'cmi.core.lesson_mode', 'cmi.launch_data', 'cmi.student_data.mastery_score'],
    [readOnly, 'cmi.student_data.max_time_allowed', 'cmi.student_data.time_limit_action'],
    [text(255), 'cmi.student_preference.language'],
    [text(LONGEST_TEXT), 'cmi.core.lesson_location', 'cmi.suspend_data', 'cmi.comments'],
    [text(LONGEST_TEXT), 'cmi.interactions.n.student_response', 'cmi.interactions.n.correct_responses.n.pattern'],
    [/^(passed|completed|failed|incomplete|browsed)$/, 'cmi.core.lesson_status'],
    [/^(passed|completed|failed|incomplete|browsed|not attempted)$/, 'cmi.objectives.n.status'],
    [score, 'cmi.core.score.raw', 'cmi.core.score.min', 'cmi.core.score.max'],
    [score, 'cmi.objectives.n.score.raw', 'cmi.objectives.n.score.min', 'cmi.objectives.n.score.max'],
    [identifier, 'cmi.objectives.n.id', 'cmi.interactions.n.id', 'cmi.interactions.n.objectives.n.id'],
    [/^(time-out|suspend|logout|)$/, 'cmi.core.exit'],
    [span, 'cmi.core.session_time', 'cmi.interactions.n.latency'],
    [/^[0-2]\d:[0-5]\d:[0-5]\d(\.\d\d?)?$/, 'cmi.interactions.n.time'],
    [/^(true-false|choice|fill-in|matching|performance|sequencing|likert|numeric)$/, 'cmi.interactions.n.type'],
    [/^-?(0?\d{0,2}(\.\d*)?|100(\.0*)?)$/, 'cmi.interactions.n.weighting'],
    [/^(correct|wrong|unanticipated|neutral|\d{0,3}(\.\d*)?)$/, 'cmi.interactions.n.result'],
    [/^(-1|\d\d?|100)$/, 'cmi.student_preference.audio'],
    [/^-?(\d\d?|100)$/, 'cmi.student_preference.speed'],
    [/^(-1|0|1)$/, 'cmi.student_preference.text'],
    [/^(previous|continue)$/, 'nav.event'],
];
const elements = new Map(types.flatMap(([type, ...names]) => names.map((name) => [name, type] as const)));
const writeOnly = /^cmi\.(core\.(exit|session_time)$|interactions\.)/;
/** What the app is not told under its own name. */
const notSaved = /^nav|session_time$/;
const children: Record<string, string> = {
    cmi: 'core,suspend_data,launch_data,comments,objectives,student_data,student_preference,interactions',
    'cmi.core':
        'student_id,student_name,lesson_location,credit,lesson_status,entry,score,total_time,lesson_mode,exit,session_time',
    'cmi.core.score': 'raw,min,max',
    'cmi.objectives': 'id,score,status',
    'cmi.objectives.n.score': 'raw,min,max',
    'cmi.student_data': 'mastery_score,max_time_allowed,time_limit_action',
    'cmi.student_preference': 'audio,language,speed,text',
    'cmi.interactions': 'id,objectives,time,type,correct_responses,weighting,student_response,result,latency',
};
const errors: Record<string, string> = {
    0: 'No error',
    101: 'General exception',
    201: 'Invalid argument error',
    202: 'Element cannot have children',
    203: 'Element not an array - cannot have count',
    301: 'Not initialized',
    401: 'Not implemented error',
    402: 'Invalid set value, element is a keyword',
    403: 'Element is read only',
    404: 'Element is write only',
    405: 'Incorrect data type',
};

/** A package that never commits loses no more than this, in milliseconds. */
const COMMIT_TIME = 10_000;

/** The run-time interface of SCORM 1.2 for one object of a package, as `API` in the window of the player. */
export function offerScorm12(player: Window, { data, change }: InterfaceStore): void {
    const values = new Map([
        ['cmi.core.lesson_status', 'not attempted'],
        ['cmi.core.total_time', '00:00:00'],
        ...['audio', 'speed', 'text'].map((name): [string, string] => [`cmi.student_preference.${name}`, '0']),
    ]);
    const counts: Record<string, number> = {};
    let error = 0;
    let isOpen = false;
    let isLeaving = false;
    let isMoving = false;
    let timer: ReturnType<typeof setTimeout> | undefined;

    const get = (name: string) => values.get(name) ?? '';
    const core = (name: string) => get(`cmi.core.${name}`);
    const put = (name: string, value: string) => {
        values.set(name, value);
        findIndexes(name).forEach(([list, index]) => (counts[list] = Math.max(counts[list] ?? 0, index + 1)));
    };
    Object.entries(data)
        .filter(([name, value]) => name.startsWith(data['object']) && value)
        .forEach(([name, value]) => put(name.slice(data['object'].length), value));
    const known = new Map(values);
    const mode = core('lesson_mode') || 'normal';
    let changed = Number(data['changed']) || 0;
    const tell = (name: string, value: string) => {
        if (value !== (known.get(name) ?? '')) {
            change(data['object'] + name, value);
            // By this the app knows what it has already, however old the copy is that a killed browser kept.
            changed = Math.max(changed + 1, Date.now());
            change('changed', String(changed));
            known.set(name, value);
        }
    };

    /** Hands on what has changed since the last time. */
    const save = () => {
        clearTimeout(timer);
        timer = undefined;
        // Who only looks around, or back, changes neither score nor status.
        if (mode === 'normal') {
            values.forEach((value, name) => elements.get(toGeneral(name)) && !notSaved.test(name) && tell(name, value));
        } else if (mode === 'browse') {
            // Other objects may wait for it, for as long as the player is open.
            tell('browsed', core('lesson_status'));
        }
    };
    const finish = () => {
        const [reached, mastery] = [core('score.raw'), get('cmi.student_data.mastery_score')];
        const isPaused = core('lesson_status') === 'incomplete' && core('exit') === 'suspend';
        if (isMoving) {
            // Nothing is decided yet.
        } else if (reached && mastery && mode === 'normal' && core('credit') === 'credit' && !isPaused) {
            put('cmi.core.lesson_status', parseFloat(reached) >= parseFloat(mastery) ? 'passed' : 'failed');
        } else if (core('lesson_status') === 'not attempted') {
            put('cmi.core.lesson_status', 'completed');
        }
        if (core('session_time')) {
            put('cmi.core.total_time', addTimes(core('total_time'), core('session_time')));
        }
        isOpen = false;
        save();
        if (mode === 'normal') {
            tell('cmi.core.total_time', core('total_time'));
        }
        // The time tells the app whether to go on, or whether this comes late, from a window that was closed.
        if (!isMoving) {
            tell('finished', `${Date.now()} ${get('nav.event')}`);
        }
        // A package may begin again in the same window, and each session counts once.
        ['cmi.core.session_time', 'nav.event'].forEach((name) => values.delete(name));
    };

    const end = (code: number, result = String(!code)) => ((error = code), result);
    const check = (argument: unknown) => (argument ? 201 : isOpen ? 0 : 301);
    const attempt = (work: () => void) => {
        try {
            work();
        } catch {
            return 101;
        }

        return 0;
    };
    const API = {
        LMSInitialize(argument?: unknown) {
            const code = argument ? 201 : isOpen ? 101 : 0;
            if (!code) {
                isOpen = true;
                const first = core('lesson_status') === 'not attempted' ? 'ab-initio' : '';
                put('cmi.core.entry', core('exit') === 'suspend' ? 'resume' : first);
            }

            return end(code);
        },
        LMSFinish: (argument?: unknown) => end(check(argument) || attempt(finish)),
        LMSCommit(argument?: unknown) {
            clearTimeout(timer);
            timer = undefined;

            return end(check(argument) || attempt(save));
        },
        LMSGetValue(element: unknown) {
            const name = toSite(element);
            const general = toGeneral(name);
            const [, parent, keyword] = /^(.*)\._(children|count)$/.exec(general) ?? [];
            if (!isOpen) {
                return end(301, '');
            } else if (elements.has(general)) {
                return writeOnly.test(general) ? end(404, '') : end(0, get(name));
            } else if (keyword === 'children' && children[parent]) {
                return end(0, children[parent]);
            } else if (keyword === 'count' && [...elements.keys()].some((other) => other.startsWith(`${parent}.n.`))) {
                return end(0, String(counts[name.replace('._count', '')] ?? 0));
            }

            return end(!elements.has(parent) ? 201 : keyword === 'count' ? 203 : 202, '');
        },
        LMSSetValue(element: unknown, given: unknown) {
            // Many packages hand over numbers.
            const [name, value] = [toSite(element), String(given ?? '')];
            const type = elements.get(toGeneral(name));
            if (!isOpen || !name) {
                return end(isOpen ? 201 : 301);
            } else if (!type) {
                return end(type === readOnly ? 403 : /\._(children|count)$/.test(name) ? 402 : 401);
            } else if (!type.test(value) || findIndexes(name).some(([list, index]) => index > (counts[list] ?? 0))) {
                return end(type.test(value) ? 201 : 405);
            }
            put(name, value);
            timer ??= setTimeout(() => attempt(save), COMMIT_TIME);

            return end(isLeaving ? attempt(save) : 0);
        },
        LMSGetLastError: () => String(error),
        LMSGetErrorString: (code: unknown) => errors[String(code)] ?? '',
        LMSGetDiagnostic: (code: unknown) => errors[String(code || error)] ?? '',
    };
    Object.assign(player, { API });
    player.addEventListener(MOVES, () => (isMoving = true));
    player.addEventListener(MOVED, () => (isMoving = false));
    // When a window closes the player hears of it first. The package may still speak, but no timer runs any more.
    player.addEventListener('pagehide', () => {
        isLeaving = true;
        attempt(save);
    });
    // A phone that was locked may end the tab without a word.
    player.addEventListener('visibilitychange', () => attempt(save));
}

/** "cmi.interactions.0.id" as the site writes it: "cmi.interactions_0.id". */
const toSite = (name: unknown) => String(name ?? '').replace(/[._](\d+)\./g, '_$1.');
const toGeneral = (name: string) => name.replace(/_\d+\./g, '.n.');
const findIndexes = (name: string) =>
    [...name.matchAll(/_(\d+)\./g)].map((at): [string, number] => [name.slice(0, at.index), +at[1]]);

function addTimes(...times: [string, string]): string {
    const parts = times.map((time) => time.split(':').map(Number));
    const sum = Math.round(
        parts.reduce((all, [hours, minutes, seconds]) => all + hours * 3600 + minutes * 60 + seconds, 0) * 100,
    );
    const two = (value: number) => String(Math.floor(value)).padStart(2, '0');

    return `${two(sum / 360_000)}:${two((sum / 6000) % 60)}:${two((sum / 100) % 60)}${sum % 100 ? `.${two(sum % 100)}` : ''}`;
}
