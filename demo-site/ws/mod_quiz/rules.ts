// Who may attempt a quiz, when, and what they must say first.
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import { now, type Module } from '../../state.ts';
import { type Attempt, isOver, questionsOf, settingsOf } from './attempts.ts';

/**
 * Where a name comes twice, checkPreflight keeps the last value.
 */
export type Values = { name: string; value: string }[];

/**
 * Times are in seconds while Date wants milliseconds; the text follows the time zone of the
 * process.
 */
const date = (time: number) => new Date(time * 1000).toLocaleString('en-GB', { dateStyle: 'long', timeStyle: 'short' });

/** The rules that a quiz has, and what they say of themselves. */
export function rulesOf(module: Module): { names: string[]; texts: string[] } {
    const settings = settingsOf(module);
    // A row counts when its second entry is truthy, so 0, false or an empty password switches a
    // rule off. A row without text still gives its name. Minutes are rounded up: a limit of 90
    // seconds is announced as 2 mins.
    const rules: [name: string, isActive: unknown, text: string][] = [
        ['delaybetweenattempts', settings.delay, ''],
        ['numattempts', settings.attempts, `Attempts allowed: ${settings.attempts}`],
        ['oath', settings.oath, 'You give your word before you begin.'],
        ['offlineattempts', settings.allowofflineattempts, 'You may also take this quiz offline, in the app.'],
        ['openclosedate', settings.timeopen, `This quiz opened on ${date(settings.timeopen)}`],
        ['openclosedate', settings.timeclose, `This quiz will close on ${date(settings.timeclose)}.`],
        ['password', settings.password, 'To attempt this quiz you need to know the quiz password'],
        ['timelimit', settings.timelimit, `Time limit: ${Math.ceil(settings.timelimit / 60)} mins`],
    ];
    const active = rules.filter(([, isActive]) => isActive);

    // Opening and closing share one name, so a quiz with both gives two texts but one
    // quizaccess_openclosedate.
    return {
        names: [...new Set(active.map(([name]) => `quizaccess_${name}`))],
        texts: active.flatMap(([, , text]) => text || []),
    };
}

/** What keeps people out of the quiz altogether. */
export function findObstacles(module: Module): string[] {
    // Both comparisons are strict: at the very second of timeopen or timeclose the quiz is open. A
    // timeclose of 0 means that it does not close.
    const { timeopen, timeclose } = settingsOf(module);
    if (timeopen > now()) {
        return [`The quiz will not be available until ${date(timeopen)}`];
    }

    return timeclose && timeclose < now() ? [`This quiz closed on ${date(timeclose)}`] : [];
}

/** What keeps them from another attempt. */
export function findReasonsToWait(module: Module, attempts: Attempt[]): { reasons: string[]; isForGood: boolean } {
    // Expects the attempts oldest first, as the last one decides about the delay. A limit of 0
    // allows any number of them.
    const settings = settingsOf(module);
    const last = attempts.at(-1);
    if (settings.attempts && attempts.length >= settings.attempts) {
        return { reasons: ['No more attempts are allowed'], isForGood: true };
    }
    // Stays 0, which is long past, without an attempt, during a running one or without a delay.
    // Otherwise an attempt finished at 1000 with a delay of 600 gives 1600: at 1599 one waits, at
    // 1600 one may start.
    const next = last && isOver(last) && settings.delay ? last.finished + settings.delay : 0;
    if (next <= now()) {
        return { reasons: [], isForGood: false };
    }

    // A wait that would end after closing can never be sat out, hence isForGood; one that ends
    // exactly at timeclose is still only a wait.
    return settings.timeclose && next > settings.timeclose
        ? { reasons: ['This quiz closes before you may attempt it again'], isForGood: true }
        : {
              reasons: [`You must wait before you may re-attempt this quiz. You may start again on ${date(next)}.`],
              isForGood: false,
          };
}

/** Refuses whoever has not said what the quiz asks first. */
export function checkPreflight(call: Call, module: Module, data: Values): void {
    const { password, oath, allowofflineattempts } = settingsOf(module);
    const said = new Map(data.map(({ name, value }) => [name, value]));
    if (call.site.teaches(call.user, module.course)) {
        return;
    }
    // The first thing missing is the one reported. A name that was not sent gives undefined and
    // fails like a wrong value.
    if (password && said.get('quizpassword') !== password) {
        throw new SiteError('passworderror', 'The password entered was incorrect');
    }
    if (oath && said.get('oath') !== '1') {
        throw new SiteError('nooath', 'Please give your word first.');
    }
    if (allowofflineattempts && said.get('confirmdatasaved') !== '1') {
        throw new SiteError('confirmdatasaved', 'Please confirm that you have no offline work elsewhere.');
    }
}

/**
 * The first two checks hold for teachers as well; only the reasons of time and number are waived
 * for them.
 */
export function checkStart(call: Call, module: Module, own: Attempt[]): void {
    if (own.some((attempt) => !isOver(attempt))) {
        throw new SiteError('attemptstillinprogress', 'There is an attempt in progress already.');
    }
    if (!questionsOf(module).length) {
        throw new SiteError('noquestionsfound', 'No questions found');
    }
    const reasons = [...findObstacles(module), ...findReasonsToWait(module, own).reasons];
    if (reasons.length && !call.site.teaches(call.user, module.course)) {
        throw new SiteError('attempterror', reasons.join(' '));
    }
}
