/*
 * Holds the questions of each harbour quiz as plain data, looked up by the title of the quiz. A
 * title must match to the letter, curved apostrophes included. The inner arrays keep the questions
 * of a quiz in ordered groups, so moving a question to another array changes the quiz even if the
 * order stays the same. Questions with choices mostly come from a helper, while the other types
 * are written out in full.
 */
import type { Question } from './questions.ts';

/**
 * `right` counts from 0 and ends up in a list, which is the form the question type takes: 1 for
 * the side with the red light means "Port". The text is wrapped in a paragraph here, so callers
 * pass it bare, unlike the questions written out below, which bring their own tags.
 */
const choice = (text: string, choices: string[], right: number): Question => ({
    type: 'multichoice',
    text: `<p>${text}</p>`,
    choices,
    right: [right],
});

/**
 * Seven quizzes share this one array, so an edit here changes them all. Code that uses it must not
 * alter the questions in place.
 */
const lights = [
    choice('A red light at night, on the side of a ship. Which side is it?', ['Starboard', 'Port', 'Stern'], 1),
    choice('Which buoy do you leave to starboard when you come into our harbour?', ['The red one', 'The green one'], 1),
];

/** Questions of the quizzes of the harbour. */
export const harbour: Record<string, Question[][]> = {
    'The harbour master’s test': [lights],
    'Ten minutes of knots': [
        [
            choice('Which knot makes a loop that does not slip?', ['Bowline', 'Reef knot', 'Clove hitch'], 0),
            { type: 'shortanswer', text: '<p>What joins two ropes of the same thickness?</p>', right: ['reef knot'] },
        ],
        [{ type: 'truefalse', text: '<p>A clove hitch holds on a pole.</p>', right: true }],
    ],
    'Rules of the way, one by one': [
        [choice('Two sailing boats, wind from different sides. Who gives way?', ['Wind from port', 'Wind from starboard'], 0)],
        [choice('You overtake. Who gives way?', ['The slower boat', 'You'], 1)],
        [{ type: 'truefalse', text: '<p>A ferry waits for rowing boats.</p>', right: false }],
    ],
    'The skipper’s exam': [
        [
            choice('Which knot makes a loop that does not slip?', ['Bowline', 'Reef knot', 'Clove hitch'], 0),
            { type: 'shortanswer', text: '<p>What joins two ropes of the same thickness?</p>', right: ['reef knot'] },
        ],
        [{ type: 'essay', text: '<p>Draw your course, and say why.</p>', format: 'plain', attachments: -1 }],
    ],
    'Birds, once a day': [
        [choice('Which of these dives?', ['Herring gull', 'Gannet', 'Oystercatcher'], 1)],
        [{ type: 'shortanswer', text: '<p>Which bird opens mussels with an orange bill?</p>', right: ['oystercatcher'] }],
    ],
    'Lights and buoys': [
        lights,
        [
            { type: 'truefalse', text: '<p>A lighthouse shows the same light all around.</p>', right: false },
            {
                type: 'match',
                text: '<p>What does it mark?</p>',
                pairs: [
                    ['Red can', 'Port side'],
                    ['Green cone', 'Starboard side'],
                    ['Red and white', 'Open water'],
                ],
            },
        ],
    ],
    'The winter exam': [lights],
    'The spring exam': [lights],
    'Who checks as they go?': [lights, [{ type: 'numerical', text: '<p>How many feet are a fathom?</p>', right: 6 }]],
    'Three tries for each': [lights],
    'The log of the voyage': [lights],
};
