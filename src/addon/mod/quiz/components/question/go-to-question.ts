/** Milliseconds in which questions that were just loaded find their heights. */
export const SETTLING = 1000;

/** Leads eyes and screen readers to a question, and keeps it in place while those above it are still being drawn. */
export function goToQuestion(questions: HTMLElement, slot: number): void {
    const question = questions.querySelector<HTMLElement>(`#addon-mod_quiz-question-${slot}`);
    if (!question) {
        return;
    }
    question.focus({ preventScroll: true });
    const observer = new ResizeObserver(() => question.scrollIntoView({ block: 'start' }));
    observer.observe(question.closest('.addon-mod-quiz-attempt')!);
    const end = () => observer.disconnect();
    setTimeout(end, SETTLING);
    // Who moves on meanwhile is not held back.
    ['pointerdown', 'wheel', 'keydown'].forEach((type) => addEventListener(type, end, { once: true, passive: true }));
}
