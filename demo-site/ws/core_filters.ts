/*
 * Tells an app which text filters apply in each context it asks about. Every context gets the same
 * fixed list, so 2 contexts give 8 entries, and only the context id has to be worked out.
 */
import { fn, int, list, oneOf, record } from '../functions.ts';
import { context } from '../state.ts';

/** The site's filters, in the order in which they are applied. */
const filters = ['mathjaxloader', 'multilang', 'mediaplugin', 'displayh5p'];

/**
 * Turns a level and an instance into a context id. The keys must cover the levels accepted below,
 * or the lookup would give nothing to call. The system level has a single context and ignores the
 * instance.
 */
const contextOf = {
    system: () => context.system,
    user: context.user,
    coursecat: context.category,
    course: context.course,
    module: context.module,
    block: context.block,
};

export const core_filters_get_available_in_context = fn(
    {
        contexts: list(
            record({ contextlevel: oneOf('system', 'user', 'coursecat', 'course', 'module', 'block'), instanceid: int }),
        ),
    },
    (_call, { contexts }) => ({
        filters: contexts.flatMap(({ contextlevel, instanceid }) =>
            filters.map((filter) => ({
                contextlevel,
                instanceid,
                contextid: contextOf[contextlevel](instanceid),
                filter,
                localstate: 0,
                inheritedstate: 1,
            })),
        ),
        warnings: [],
    }),
);
