/*
 * Puts H5P packages into the school and answers the web service calls about them. The packages,
 * the frames on the page and the list of activities all find a file through the same area path.
 * Attempts are only read here: a summary comes from the first statement of an attempt, while the
 * results go through every statement. Who teaches the course may look at the attempts of others,
 * and anyone else gets a warning in place of them.
 */
import { activitiesOf, activityRecord, viewActivity } from '../activities.ts';
import type { Call } from '../call.ts';
import { fn, int, list, optional } from '../functions.ts';
import { attemptsOf, secondsOf, type Attempt, type Statement } from '../h5p/attempts.ts';
import { findExport } from '../h5p/export.ts';
import { cardsPackage, exercisePackage, filmPackage, questionsPackage } from '../h5p/packages.ts';
import type { Part } from '../parts.ts';
import { attach, type Attachment } from '../school/build.ts';
import { context, type Module } from '../state.ts';
import { warn, type Warning } from '../warnings.ts';

const areaOf = (module: Module) => `${context.module(module.id)}/mod_h5pactivity/package/0`;

export const part: Part = {
    school(school) {
        const give = (name: string, file: Attachment) => {
            attach(school.site, areaOf(school.activity(name)), [file]);
        };
        give('An interactive exercise', questionsPackage);
        const section = school.course('SHORE').in('Play and learn');
        // The activities have to exist before give looks them up by name.
        for (const name of ['What pulls the water?', 'The tide comes in', 'Colours of the sea']) {
            section.add('h5pactivity', name, { settings: { grade: 10 } });
        }
        give('What pulls the water?', exercisePackage);
        give('The tide comes in', filmPackage);
        give('Colours of the sea', cardsPackage);

        // The file name must be the one that the package was attached under. The ampersand is
        // written as an entity because the address ends up in an HTML attribute.
        const url = (name: string, file: string) =>
            `@@SITE@@/h5p/embed.php?url=@@SITE@@/pluginfile.php/${areaOf(school.activity(name))}/${file}&amp;copyright=1`;
        const frame = (name: string, file: string) =>
            `<p><iframe class="h5p-iframe" src="${url(name, file)}" width="100%" height="300" allowfullscreen></iframe></p>`;
        section.add('page', 'Try it while you read', {
            content:
                '<p>First a question:</p>' +
                frame('What pulls the water?', 'exercise.h5p') +
                '<p>Now some cards:</p>' +
                frame('Colours of the sea', 'cards.h5p'),
        });
    },
};

/**
 * The first statement stands for the whole attempt, so there must be one. Its result may be
 * missing: then the scores are 0, and completion and success are left out, which is not the same
 * as a reported 0. With 3 of 4 points scaled is 0.75; a maximum of 0 is replaced by 1, so that
 * nothing is divided by zero.
 */
const summary = (attempt: Attempt, module: Module) => {
    const { score, completion, success, duration } = attempt.statements[0].result ?? {};

    return {
        id: attempt.id,
        h5pactivityid: module.instance,
        userid: attempt.user,
        timecreated: attempt.time,
        timemodified: attempt.time,
        attempt: attempt.number,
        rawscore: score?.raw ?? 0,
        maxscore: score?.max ?? 0,
        duration: secondsOf(duration),
        ...(completion === undefined ? {} : { completion: Number(completion) }),
        ...(success === undefined ? {} : { success: Number(success) }),
        scaled: (score?.raw ?? 0) / (score?.max || 1),
    };
};

/**
 * Takes the first text of the map, whatever its language, and an empty string if there is none.
 */
const english = (texts?: Record<string, string>) => Object.values(texts ?? {})[0] ?? '';

/**
 * Makes one row from one statement. The id leaves room for 100 statements in an attempt: attempt 7
 * with index 2 becomes 702.
 */
function resultOf(attempt: Attempt, { object, result }: Statement, index: number) {
    const { definition } = object ?? {};
    // xAPI puts [,] between several answers, so '0[,]2' becomes ['0', '2']. Just the first pattern
    // is read.
    const right = definition?.correctResponsesPattern?.[0]?.split('[,]') ?? [];
    const chosen = result?.response?.split('[,]') ?? [];
    const isChoice = definition?.interactionType === 'choice';
    const isTyped = definition?.interactionType === 'fill-in';

    // Gaps are compared by position: with 'ebb[,]flood' expected and 'ebb[,]wind' given, gap 1 is
    // correct and gap 2 incorrect, as is a gap without an answer. Choices are compared by id: a
    // chosen one is marked correct or incorrect, and a right one that was not chosen is marked
    // only under correctanswer. Other kinds of question get track false and no options.
    return {
        id: attempt.id * 100 + index,
        attemptid: attempt.id,
        subcontent: /subContentId=(.*)$/.exec(object?.id ?? '')?.[1] ?? '',
        timecreated: attempt.time,
        interactiontype: definition?.interactionType ?? 'other',
        description: english(definition?.description) || english(definition?.name),
        rawscore: result?.score?.raw ?? 0,
        maxscore: result?.score?.max ?? 0,
        duration: secondsOf(result?.duration),
        ...(result?.completion === undefined ? {} : { completion: Number(result.completion) }),
        ...(result?.success === undefined ? {} : { success: Number(result.success) }),
        track: isChoice || isTyped,
        ...(isTyped && {
            options: right.map((answer, id) => ({
                id,
                description: `Gap ${id + 1}`,
                correctanswer: { answer, text: true },
                useranswer: { answer: chosen[id] ?? '', [chosen[id] === answer ? 'correct' : 'incorrect']: true },
            })),
        }),
        ...(isChoice
            ? {
                  optionslabel: 'Answer options',
                  correctlabel: 'Correct answer',
                  answerlabel: 'Your answer',
                  options: (definition?.choices ?? []).map(({ id, description }) => ({
                      id: Number(id),
                      description: english(description),
                      correctanswer: right.includes(id) ? { answer: 'Correct answer', checked: true } : { answer: '' },
                      useranswer: chosen.includes(id)
                          ? right.includes(id)
                              ? { answer: 'Correct', correct: true }
                              : { answer: 'Incorrect', incorrect: true }
                          : { answer: '' },
                  })),
              }
            : {}),
    };
}

const reviews = (call: Call, module: Module) => call.site.teaches(call.user, module.course);

export const mod_h5pactivity_get_h5pactivities_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    h5pactivities: activitiesOf(call, 'h5pactivity', courseids).map((module) => {
        // The first file counts as the package. Without a file or an export of it, deployedfile is
        // left out.
        const files = call.site.filesIn(areaOf(module));
        const deployed = files[0] && findExport(call.site, files[0]);

        return {
            ...activityRecord(call, module),
            timecreated: module.timemodified,
            timemodified: module.timemodified,
            grade: Number(module.settings['grade'] ?? 0),
            displayoptions: 15,
            enabletracking: 1,
            grademethod: 1,
            contenthash: '',
            context: context.module(module.id),
            package: files.map((file) => call.file(file)),
            ...(deployed ? { deployedfile: call.file(deployed) } : {}),
        };
    }),
    warnings: [],
}));

export const mod_h5pactivity_get_h5pactivity_access_information = fn({ h5pactivityid: int }, (call, { h5pactivityid }) => {
    // Submitting and reviewing exclude each other: who teaches the course cannot submit.
    const module = call.instance('h5pactivity', h5pactivityid);

    return {
        canview: true,
        canaddinstance: false,
        cansubmit: !reviews(call, module),
        canreviewattempts: reviews(call, module),
        warnings: [],
    };
});

export const mod_h5pactivity_view_h5pactivity = fn({ h5pactivityid: int }, (call, { h5pactivityid }) =>
    viewActivity(call, 'h5pactivity', h5pactivityid),
);

export const mod_h5pactivity_get_attempts = fn(
    { h5pactivityid: int, userids: optional(list(int), []) },
    (call, { h5pactivityid, userids }) => {
        const module = call.instance('h5pactivity', h5pactivityid);
        const warnings: Warning[] = [];
        // Without ids the user asks for their own attempts. Each id is judged by itself, so a
        // forbidden one adds a warning and the rest are still answered.
        const usersattempts = (userids.length ? userids : [call.user.id]).flatMap((userid) => {
            if (userid !== call.user.id && !reviews(call, module)) {
                warnings.push(warn('1', 'Cannot access user attempts', 'user', userid));

                return [];
            }
            const own = attemptsOf(call.site).filter((one) => one.module === module.id && one.user === userid);
            const attempts = own.map((attempt) => summary(attempt, module));
            // toSorted works on a copy, so attempts keep their order, and it is stable, so the
            // earlier of two equal ones wins. Without attempts, best is empty and scored is left
            // out.
            const best = attempts.toSorted((one, other) => other.scaled - one.scaled).slice(0, 1);

            return {
                userid,
                attempts,
                ...(best.length ? { scored: { title: 'Highest grade', grademethod: '1', attempts: best } } : {}),
            };
        });

        return { activityid: h5pactivityid, usersattempts, warnings };
    },
);

export const mod_h5pactivity_get_results = fn(
    { h5pactivityid: int, attemptids: optional(list(int), []) },
    (call, { h5pactivityid, attemptids }) => {
        const module = call.instance('h5pactivity', h5pactivityid);
        const warnings: Warning[] = [];
        // An attempt that does not exist, belongs to another activity or may not be seen gives the
        // same warning. An empty list of ids gives no attempts, unlike in the function above.
        const attempts = attemptids.flatMap((id) => {
            const attempt = attemptsOf(call.site).find((one) => one.id === id && one.module === module.id);
            if (!attempt || (attempt.user !== call.user.id && !reviews(call, module))) {
                warnings.push(warn('1', 'Cannot access attempt', 'attempt', id));

                return [];
            }

            return {
                ...summary(attempt, module),
                results: attempt.statements.map((one, index) => resultOf(attempt, one, index)),
            };
        });

        return { activityid: h5pactivityid, attempts, warnings };
    },
);
