// Who may enter a lesson, and with which word.
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import { now, type Module } from '../../state.ts';
import { settingsOf } from './pages.ts';
import { finishedBy } from './retakes.ts';

interface Reason {
    reason: string;
    data: string;
    message: string;
}

/**
 * Times are kept in seconds, while Date counts in milliseconds.
 */
const date = (time: number) => new Date(time * 1000).toLocaleString('en-GB', { dateStyle: 'long', timeStyle: 'short' });

/**
 * Gives all reasons at once, in the order of the table, and none to who teaches the course. The
 * password is listed whenever the lesson has one; whether the word is known is decided in enter.
 */
export function reasonsAgainst(call: Call, module: Module): Reason[] {
    if (call.site.teaches(call.user, module.course)) {
        return [];
    }
    const { available, deadline, password, retake } = settingsOf(module);
    // A row counts if its first value is truthy, so a deadline of 0 means that the lesson never
    // closes.
    const reasons: [isIn: unknown, reason: string, message: string, data?: number][] = [
        [available > now(), 'lessonopen', `This lesson opens on ${date(available)}.`, available],
        [deadline && deadline < now(), 'lessonclosed', `This lesson closed on ${date(deadline)}.`, deadline],
        [password, 'passwordprotectedlesson', `${module.name} is a password protected lesson.`],
        [!retake && finishedBy(call.site, module, call.user.id).length, 'noretake', 'You may take this lesson only once.'],
    ];

    return reasons
        .filter(([isIn]) => isIn)
        .map(([, reason, message, data = '']) => ({ reason, data: String(data), message: call.name(message) }));
}

/** Whether the word is the right one, or none is needed. */
export const knowsPassword = (call: Call, module: Module, password: string): boolean =>
    call.site.teaches(call.user, module.course) ||
    !settingsOf(module).password ||
    settingsOf(module).password.trim() === password.trim();

/** The lesson, if the user may do something in it now. */
export function enter(call: Call, lessonid: number, password: string, isReview = false): Module {
    const module = call.instance('lesson', lessonid);
    // Two reasons can be overcome: noretake when looking back at a finished lesson, the password
    // with the right word. The first of the rest is thrown, so a closed lesson says so before it
    // asks for the password.
    const obstacle = reasonsAgainst(call, module)
        .filter(({ reason }) => !(reason === 'noretake' && isReview))
        .find(({ reason }) => reason !== 'passwordprotectedlesson' || !knowsPassword(call, module, password));
    if (obstacle) {
        throw new SiteError(obstacle.reason, obstacle.message);
    }

    return module;
}
