/*
 * Lists the blocks of a course or of the dashboard, with their contents only on request. Both
 * functions pass their blocks through the same helper, so the answers have one shape and differ
 * only in where the blocks come from.
 */
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { bool, fn, int, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { newBlocks } from '../school/blocks.ts';
import { context, type Block } from '../state.ts';

/**
 * Adds the new blocks behind those that the course already has, which keep their weights.
 */
export const part: Part = {
    school(school) {
        school.course('BENCH').course.blocks.push(...newBlocks(school.site));
    },
};

/**
 * Without a request for contents the key is missing altogether, not null. Values of configs are
 * sent as JSON, so the text left arrives with its quotes.
 */
const blockRecord = (call: Call, block: Block, withContents: boolean, weight: number) => ({
    instanceid: block.id,
    name: block.name,
    region: 'side-post',
    positionid: null,
    collapsible: true,
    dockable: false,
    weight,
    visible: true,
    ...(withContents
        ? {
              contents: {
                  title: call.name(block.title),
                  content: call.text(block.content, `${context.block(block.id)}/block_${block.name}/content`),
                  contentformat: 1,
                  footer: call.text(block.footer ?? ''),
                  files: [],
              },
          }
        : {}),
    configs: Object.entries(block.configs ?? {}).map(([name, value]) => ({
        name,
        value: JSON.stringify(value),
        type: 'instance',
    })),
});

/**
 * The position in the list becomes the weight, starting at 0, so reordering the blocks changes the
 * answer.
 */
function listBlocks(call: Call, blocks: readonly Block[], withContents: boolean) {
    // Older releases do not know the parameter yet.
    if (withContents && call.site.habits.has('old')) {
        // Refuses the whole request, even when there are no blocks to list.
        throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
            exception: 'invalid_parameter_exception',
        });
    }

    return blocks.map((block, index) => blockRecord(call, block, withContents, index));
}

/**
 * The course is opened before the list is made, so an error from openCourse comes ahead of the one
 * for old releases.
 */
export const core_block_get_course_blocks = fn(
    { courseid: int, returncontents: optional(bool, false) },
    (call, { courseid, returncontents }) => ({
        blocks: listBlocks(call, call.openCourse(courseid).blocks, returncontents),
        warnings: [],
    }),
);

/**
 * The blocks belong to the site and not to a person, so each caller gets the same ones.
 */
export const core_block_get_dashboard_blocks = fn(
    { userid: optional(int, 0), returncontents: optional(bool, false) },
    (call, { returncontents }) => ({
        blocks: listBlocks(call, call.site.dashboard, returncontents),
        warnings: [],
    }),
);
