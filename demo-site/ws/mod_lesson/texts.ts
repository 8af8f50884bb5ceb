// What a site says in lessons, in its own words.
const texts = {
    attemptremaining: 'You have 1 more try.',
    attemptsremaining: 'You have {a} more tries.',
    correct: 'That’s the correct answer.',
    counted: 'Questions answered: {a}',
    essay: 'Your teacher will read your text and grade it.',
    firstwrong: 'That was not right. Would you like to try again?',
    gradenow: 'Your grade is {a} out of {b}.',
    maximum: 'You have used all your tries for this question.',
    noanswer: 'You have not answered yet. Go back and try.',
    nothing: 'You have not answered any question, so there is no grade.',
    ongoing: 'You have answered {a} out of {b} correctly so far.',
    ongoingcustom: 'You have {a} of {b} points so far.',
    outoftime: 'The time was up. What you answered until then counts.',
    points: 'You have {a} of {b} points.',
    response: 'Response',
    right: 'Correct answers: {a}',
    secondpluswrong: 'That is still not right. Would you like to try once more?',
    teacherjumps:
        'Jumps to unseen questions work for learners only. For teachers they lead to the next page. Log in as a learner to test them.',
    teacheronly: 'Grades and progress are shown to learners only.',
    teachertimer: 'The time limit holds for learners only.',
    toofew: 'Questions answered: {a}. Answer at least {b}.',
    welldone: 'You have reached the end of the lesson.',
    wrong: 'That’s the wrong answer.',
    youranswer: 'Your answer',
};

/** A text with what belongs into its places. */
export const say = (name: keyof typeof texts, a: string | number = '', b: string | number = ''): string =>
    texts[name].replace('{a}', String(a)).replace('{b}', String(b));
