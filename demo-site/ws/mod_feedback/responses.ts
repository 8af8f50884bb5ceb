import type { Call } from '../../call.ts';
import { notAllowed } from '../../errors.ts';
import { now, type Module, type SiteState } from '../../state.ts';
import { settingsOf, type Answers } from './items.ts';

/** What somebody has answered and handed in, or is about to. */
export interface Response {
    id: number;
    user: number;
    time: number;
    answers: Answers;
    /** Its place among those of the same questionnaire. Who is anonymous is called by it. */
    number: number;
}

interface Responses {
    finished: Response[];
    /** By user: where they are, and the last page that they sent. */
    unfinished: Map<number, Response & { page: number }>;
}

export const responsesOf = (site: SiteState, module: Module): Responses =>
    site.store<Responses>(`mod_feedback:${module.id}`, () => ({ finished: [], unfinished: new Map() }));

export const lastOf = (site: SiteState, module: Module, user: number): Response | undefined =>
    responsesOf(site, module).finished.findLast((response) => response.user === user);

export function finish(site: SiteState, module: Module, user: number, answers: Answers, time = now()): void {
    const { finished, unfinished } = responsesOf(site, module);
    unfinished.delete(user);
    finished.push({ id: site.newId(), user, time, answers, number: finished.length + 1 });
}

export function isOpen(module: Module): boolean {
    const { timeopen, timeclose } = settingsOf(module);

    return (!timeopen || timeopen <= now()) && (!timeclose || timeclose > now());
}

export const hasAnswered = (call: Call, module: Module): boolean => !!lastOf(call.site, module, call.user.id);

export const canSubmit = (call: Call, module: Module): boolean => settingsOf(module).canRepeat || !hasAnswered(call, module);

export const canViewAnalysis = (call: Call, module: Module): boolean =>
    call.site.teaches(call.user, module.course) || (settingsOf(module).publishes && hasAnswered(call, module));

export function checkTeaches(call: Call, module: Module): void {
    if (!call.site.teaches(call.user, module.course)) {
        throw notAllowed('View responses');
    }
}

/** Whether somebody belongs to a group of the activity's course; 0 stands for all. */
export function isInGroup(site: SiteState, module: Module, group: number, user: number): boolean {
    return (
        !group ||
        !!site.courses
            .get(module.course)!
            .groups.find(({ id }) => id === group)
            ?.members.has(user)
    );
}
