/*
 * Turns a workshop's assessment form into the flat list of named values that the web service
 * sends, and turns a reviewer's answers back into findings. assessmentForm builds fields, saved
 * answers and ranges from the settings and the stored findings; readFindings checks what comes in
 * against the same settings and leaves the grade of each criterion to readGrade. Both directions
 * meet in the ids and in the __idx_ names, which follow from a criterion's place in the settings,
 * so a change to either has to be made on both sides. Nothing is stored here: the caller saves
 * what readFindings returns.
 */
import { OverallFeedback } from '../../../src/addon/mod/workshop/constants.ts';
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import type { Module } from '../../state.ts';
import { settingsOf, type Assessment, type Dimension, type Finding } from './work.ts';

interface Entry {
    name: string;
    value: string | number;
}

/**
 * Ids are worked out, not stored: criterion 3 of module 12 is 1203, and its level 2 is 12032. They
 * stay distinct only while a workshop has at most 100 criteria and a criterion at most 10 levels.
 */
const dimensionId = (module: Module, index: number): number => module.id * 100 + index;
const levelId = (module: Module, index: number, level: number): number => dimensionId(module, index) * 10 + level;

const entriesOf = (values: Record<string, string | number>, index: number): Entry[] =>
    Object.entries(values).map(([name, value]) => ({ name: `${name}__idx_${index}`, value: String(value) }));

function fieldsOf(call: Call, module: Module, dimension: Dimension, index: number): Entry[] {
    // Levels carry grades of their own, so a criterion that has them sends no weight. Their names
    // get a second suffix for the place of the level, as in levelid__idx_0__idx_2. Where both a
    // scale and max are set, the scale decides.
    const { description, weight = 1, max, scale, no, yes, levels } = dimension;

    return [
        ...entriesOf(
            {
                dimensionid: dimensionId(module, index),
                description: call.text(description),
                descriptionformat: 1,
                ...(max || scale ? { grade: scale ? -7 : max! } : {}),
                ...(no && yes ? { grade0: no, grade1: yes } : {}),
                ...(levels ? {} : { weight }),
            },
            index,
        ),
        ...(levels ?? []).flatMap(({ definition, grade }, level) =>
            entriesOf({ levelid: levelId(module, index, level), grade, definition, definitionformat: 1 }, index).map((entry) => ({
                ...entry,
                name: `${entry.name}__idx_${level}`,
            })),
        ),
    ];
}

/** The form that reviewers fill in, with what one has written there so far. */
export function assessmentForm(call: Call, module: Module, { findings }: Assessment) {
    const { strategy, dimensions, overallfeedbackmode } = settingsOf(module);

    // A stored rubric grade is the place of the level, not its id; current turns it into the id
    // that the form knows, and readGrade turns it back. A scale of four words has the range 1 to
    // 4, while points start at 0.
    return {
        dimenssionscount: dimensions.length,
        descriptionfiles: [],
        options: [
            { name: 'editable', value: 'true' },
            { name: 'overallfeedbackmode', value: String(overallfeedbackmode) },
        ],
        fields: dimensions.flatMap((dimension, index) => fieldsOf(call, module, dimension, index)),
        current: findings.flatMap(({ id, grade, comment }, index) =>
            entriesOf(
                strategy === 'rubric'
                    ? { gradeid: id, chosenlevelid: levelId(module, index, grade) }
                    : { gradeid: id, ...(strategy === 'comments' ? {} : { grade }), peercomment: comment },
                index,
            ),
        ),
        dimensionsinfo: dimensions.map(({ max = 0, scale, weight = 1 }, index) => ({
            id: dimensionId(module, index),
            min: scale ? 1 : 0,
            max: scale?.length ?? max,
            weight,
            ...(scale ? { scale: scale.join(',') } : {}),
        })),
        warnings: [],
    };
}

/** Names that the site's own form has; a plug-in's may have more. */
const fieldNames =
    /^(?:(?:grade|peercomment|chosenlevelid|gradeid|dimensionid|weight)__idx_\d+|feedbackauthor(?:format|attachmentsid)?|nodims)$/;

const refuse = (message: string): SiteError => new SiteError('invalidassessment', message);

/** Reads what a reviewer has sent, and refuses what the form would not let through. */
export function readFindings(call: Call, module: Module, data: { name: string; value: string }[], old: Finding[]): Finding[] {
    const { strategy, dimensions, overallfeedbackmode } = settingsOf(module);
    // Field names and dimensionid are checked for these four strategies alone; another one may
    // send fields of its own.
    const known = ['accumulative', 'comments', 'numerrors', 'rubric'].includes(strategy);
    const unknown = data.find(({ name }) => known && !fieldNames.test(name));
    if (unknown) {
        throw refuse(`There is no field ${unknown.name}.`);
    }
    const values = new Map(data.map(({ name, value }) => [name, value]));
    // Answers are matched to criteria by place, so a form with another number of criteria can not
    // be read.
    if (values.get('nodims') !== String(dimensions.length)) {
        throw refuse('The form has changed. Please open it again.');
    }
    // Tags and outer blanks do not count, so a paragraph with one space in it is as empty as a
    // missing field.
    if (
        overallfeedbackmode === OverallFeedback.required &&
        !values
            .get('feedbackauthor')
            ?.replace(/<[^>]*>/g, '')
            .trim()
    ) {
        throw refuse('Please write a feedback for the author.');
    }

    return dimensions.map((dimension, index) => {
        const get = (name: string): string | undefined => values.get(`${name}__idx_${index}`);
        if (known && get('dimensionid') !== String(dimensionId(module, index))) {
            throw refuse('The form has changed. Please open it again.');
        }
        // A gradeid that is left out stands for the stored one, and 0 for none yet: with nothing
        // stored, 0 passes and 5 fails.
        if (Number(get('gradeid') ?? old[index]?.id ?? 0) !== (old[index]?.id ?? 0)) {
            // There is one record for each criterion, and no room for another.
            throw new SiteError('dmlwriteexception', 'Error writing to database');
        }

        // A new id is drawn only where there is no earlier finding, so the gradeid from the first
        // save still fits at the next one.
        return {
            id: old[index]?.id ?? call.site.newId(),
            grade: readGrade(module, dimension, index, strategy === 'rubric' ? get('chosenlevelid') : get('grade')),
            comment: get('peercomment') ?? '',
        };
    });
}

function readGrade(module: Module, { max, scale, levels }: Dimension, index: number, value: string | undefined): number {
    const { strategy } = settingsOf(module);
    // With max 3 the choices are 0, 1, 2 and 3; with a scale of three words they are 1, 2 and 3.
    const givePoints = () =>
        scale ? scale.map((_, place) => place + 1) : Array.from({ length: max! + 1 }, (_, points) => points);
    const allowed: Record<string, () => number[]> = {
        accumulative: givePoints,
        lanterns: givePoints,
        numerrors: () => [-1, 1],
        rubric: () => levels!.map((_, level) => levelId(module, index, level)),
    };
    // A strategy without a list, such as comments, has nothing to choose from and gets 0.
    const grades = allowed[strategy]?.();
    if (!grades) {
        return 0;
    }
    const place = value === undefined ? -1 : grades.indexOf(Number(value));
    if (place < 0) {
        throw refuse(`Criterion ${index + 1} is not assessed.`);
    }

    // For a rubric the place is the grade: of the ids 12030, 12031 and 12032, the last gives 2.
    // Otherwise it is the chosen number itself.
    return strategy === 'rubric' ? place : grades[place];
}
