import type { CoreQuestionState } from '../providers/records';

type Row = [name: string, stateClass: string, status: string, course: 'active' | 'open' | 'finished'];

const rows: Row[] = [
    ['todo', 'notyetanswered', 'notyetanswered', 'active'],
    ['invalid', 'invalidanswer', 'invalidanswer', 'active'],
    ['complete', 'answersaved', 'answersaved', 'active'],
    ['needsgrading', 'requiresgrading', 'requiresgrading', 'finished'],
    ['finished', 'complete', 'complete', 'finished'],
    ['gaveup', 'notanswered', 'notanswered', 'finished'],
    ['gradedwrong', 'incorrect', 'incorrect', 'finished'],
    ['gradedpartial', 'partiallycorrect', 'partiallycorrect', 'finished'],
    ['gradedright', 'correct', 'correct', 'finished'],
    ['mangrwrong', 'incorrect', 'incorrect', 'finished'],
    ['mangrpartial', 'partiallycorrect', 'partiallycorrect', 'finished'],
    ['mangrright', 'correct', 'correct', 'finished'],
    // What the app cannot judge stays open until the site has.
    ['cannotdeterminestatus', 'unknown', 'cannotdeterminestatus', 'active'],
];

const states = new Map(
    rows.map(([name, stateClass, status, course]): [string, CoreQuestionState] => [
        name,
        { name, class: stateClass, status, active: course === 'active', finished: course === 'finished' },
    ]),
);

/** Of a state that the app does not know, nothing is taken for granted. */
export function getState(name = ''): CoreQuestionState {
    return states.get(name) ?? { name: name || 'unknown', class: 'unknown', status: 'unknown', active: true, finished: false };
}
