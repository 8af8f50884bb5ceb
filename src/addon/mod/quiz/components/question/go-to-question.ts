import { getScrollElement } from '@providers/utils/dom-scroll';

import { MOVES } from '../questions/place-keeper';

/** Leads eyes and screen readers to a question, and keeps it in place until they move on: pictures above it may take long to come. */
export function goToQuestion(questions: HTMLElement, slot: number): void {
    const question = questions.querySelector<HTMLElement>(`#addon-mod_quiz-question-${slot}`);
    if (!question) {
        return;
    }
    question.focus({ preventScroll: true });
    const scroller = getScrollElement(question.closest('ion-content')!);
    let top: number;
    const show = () => {
        question.scrollIntoView({ block: 'start' });
        top = scroller.scrollTop;
    };
    show();
    const observer = new ResizeObserver(show);
    observer.observe(question.closest('.addon-mod-quiz-attempt')!);
    const end = () => observer.disconnect();
    MOVES.forEach((type) => addEventListener(type, end, { once: true, passive: true }));
    // Nothing else tells of fingers on a film, or of screen readers.
    scroller.addEventListener('scroll', () => scroller.scrollTop !== top && end(), { passive: true });
}
