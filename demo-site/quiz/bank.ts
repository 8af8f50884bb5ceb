import { allKinds } from './all-kinds.ts';
import { harbour } from './harbour.ts';
import type { Question } from './questions.ts';

/** The questions of quizzes, page by page. */
export const bank: Record<string, Question[][]> = {
    ...harbour,
    'Signals at sea': [
        [
            { type: 'signal', text: '<p>Which flag says “I have a diver down”?</p>', right: ['Alpha'] },
            { type: 'truefalse', text: '<p>At night ships show lights in place of flags.</p>', right: true },
        ],
    ],
    'Do you know the tides?': [
        [
            { type: 'description', text: '<p>Five questions on what you have read. Take your time.</p>' },
            {
                type: 'multichoice',
                text: '<p>How many high tides are there on most days?</p>',
                choices: ['One', 'Two', 'Four'],
                right: [1],
                feedback: '<p>About twelve hours and twenty-five minutes lie between them.</p>',
            },
            {
                type: 'multichoice',
                text: '<p>Which of these pull at the sea?</p>',
                choices: ['The moon', 'The sun', 'The wind of last week'],
                right: [0, 1],
            },
        ],
        [
            { type: 'truefalse', text: '<p>At new moon the difference between the tides is large.</p>', right: true },
            {
                type: 'shortanswer',
                text: '<p>What is the time between low and high water called?</p>',
                right: ['flood', 'the flood'],
            },
            { type: 'numerical', text: '<p>How many hours lie between two high tides, about?</p>', right: 12.4, tolerance: 0.5 },
        ],
        [
            {
                type: 'match',
                text: '<p>Who lives where?</p>',
                pairs: [
                    ['Lichen', 'Splash zone'],
                    ['Mussel', 'Middle shore'],
                    ['Kelp', 'Lower shore'],
                ],
            },
            { type: 'gapselect', text: '<p>The [[1]] pulls harder than the [[2]].</p>', words: ['moon', 'sun', 'wind'] },
        ],
    ],
    'Five lines, five questions': [
        [2, 3, 4, 5, 6].map((slope) => ({
            type: 'numerical',
            text: `<p>What is the slope of the line through (0, 1) and (1, ${slope + 1})?</p>`,
            right: slope,
        })),
    ],
    'Every kind of question': allKinds,
    'A quiz': [[{ type: 'truefalse', text: '<p>This is a question.</p>', right: true }]],
};
