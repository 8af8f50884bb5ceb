/*
 * Turns the statements of a player into stored attempts and a grade. takeStatements checks each
 * statement's user and activity, opens an attempt for a whole content and adds later statements
 * about parts to it. Each new attempt joins a list shared by the whole site, and the activity is
 * graded anew from the user's best result.
 */
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { gradeActivity } from '../gradebook.ts';
import { context, now, type Module, type SiteState } from '../state.ts';

/** What a player reports, as far as this site reads it. */
export interface Statement {
    actor?: { mbox?: string };
    verb?: { id?: string };
    object?: {
        id?: string;
        definition?: {
            name?: Record<string, string>;
            description?: Record<string, string>;
            interactionType?: string;
            choices?: { id: string; description: Record<string, string> }[];
            correctResponsesPattern?: string[];
        };
    };
    result?: {
        score?: { raw?: number; max?: number; scaled?: number };
        completion?: boolean;
        success?: boolean;
        duration?: string;
        response?: string;
    };
}

export interface Attempt {
    /**
     * Counts through the attempts of all users and activities, from 1, whereas `number` counts
     * those of one user in one activity.
     */
    id: number;
    module: number;
    user: number;
    number: number;
    time: number;
    /** The first is that of the whole content. */
    statements: Statement[];
}

export const attemptsOf = (site: SiteState) => site.store('mod_h5pactivity', () => [] as Attempt[]);

/**
 * Reads seconds only: "PT12.6S" gives 13, while "PT1M5S" or a missing duration gives 0.
 */
export const secondsOf = (duration = ''): number => Math.round(Number(/^PT([\d.]+)S$/.exec(duration)?.[1] ?? 0));

const invalid = (message: string) => new SiteError('xapirequesterror', message);

/** Takes what a player reports at once: each report about a whole content is an attempt, with what follows about its parts. */
export function takeStatements(call: Call, statements: Statement[]): boolean[] {
    // Lives for one call, so a part counts only if its whole content came earlier in the same
    // list.
    let attempt: Attempt | undefined;

    return statements.map((statement) => {
        // An id ending in `/57?subContentId=x` splits into the address up to 57 and the part;
        // without that suffix `part` is undefined.
        const [, contextId, part] = /^(.*?)(\?subContentId=.*)?$/.exec(statement.object?.id ?? '') ?? [];
        const prefix = `${call.url}/xapi/activity/`;
        if (statement.actor?.mbox !== `mailto:${call.user.email}`) {
            throw invalid('Statements of other users are not accepted');
        }
        // The address holds the number of a context; taking off context.module(0) leaves the
        // module's id.
        const module = contextId?.startsWith(prefix)
            ? call.module(Number(contextId.slice(prefix.length)) - context.module(0), 'h5pactivity')
            : undefined;
        if (!module) {
            throw invalid('The activity of a statement is not known');
        }
        // Other verbs, and statements without a result, are answered with false instead of an
        // error, and the rest is still read.
        if (!statement.result || !/\/(?:answered|completed)$/.test(statement.verb?.id ?? '')) {
            return false;
        }
        if (part) {
            attempt?.statements.push(statement);

            return !!attempt;
        }
        attempt = addAttempt(call, module, statement);

        return true;
    });
}

function addAttempt(call: Call, module: Module, statement: Statement): Attempt {
    const all = attemptsOf(call.site);
    // Taken before the new attempt is pushed, so two earlier attempts make this one number 3, and
    // the maximum below has to add it itself.
    const own = all.filter((one) => one.module === module.id && one.user === call.user.id);
    const attempt: Attempt = {
        id: all.length + 1,
        module: module.id,
        user: call.user.id,
        number: own.length + 1,
        time: now(),
        statements: [statement],
    };
    all.push(attempt);
    // The best attempt counts: 3 of 5 and then 4 of 5 give 0.8, which is 8 when the activity's
    // grade is 10. A missing score counts as 0, and a maximum of 0 is replaced by 1 to avoid
    // dividing by zero.
    const scaled = Math.max(
        ...[...own, attempt].map(({ statements: [{ result }] }) => (result?.score?.raw ?? 0) / (result?.score?.max || 1)),
    );
    gradeActivity(call.site, call.user.id, module, { grade: scaled * Number(module.settings['grade'] ?? 10) });
    call.noteUpdate(module, 'tracks', attempt.id);

    return attempt;
}
