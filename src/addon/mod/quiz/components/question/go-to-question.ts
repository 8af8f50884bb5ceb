import { MOVES } from '../questions/place-keeper';

/** Leads eyes and screen readers to a question, and keeps it in place until they move on: pictures above it may take long to come. */
export function goToQuestion(questions: HTMLElement, slot: number): void {
    const question = questions.querySelector<HTMLElement>(`#addon-mod_quiz-question-${slot}`);
    if (!question) {
        return;
    }
    question.focus({ preventScroll: true });
    const observer = new ResizeObserver(() => question.scrollIntoView({ block: 'start' }));
    observer.observe(question.closest('.addon-mod-quiz-attempt')!);
    const end = () => observer.disconnect();
    MOVES.forEach((type) => addEventListener(type, end, { once: true, passive: true }));
}
