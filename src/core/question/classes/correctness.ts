// The site's marks of right and wrong, in the app's own look.

export interface CoreQuestionMark {
    name: 'incorrect' | 'correct' | 'partiallycorrect';
    icon: string;
    color: string;
}

/** The names contain each other: the last one comes last. */
export const marks: readonly CoreQuestionMark[] = [
    { name: 'incorrect', icon: 'fa-remove', color: 'danger' },
    { name: 'partiallycorrect', icon: 'fa-check-square', color: 'warning' },
    { name: 'correct', icon: 'fa-check', color: 'success' },
];

/** What only screen readers get, by the names that sites of several releases have for it. */
export const UNSEEN = ':is(.accesshide, .sr-only, .visually-hidden)';

const FEEDBACK: Record<string, string> = {
    outcome: 'core-question-feedback-container',
    specificfeedback: 'core-question-feedback-inline',
};

/** How a field is marked, and with what; three empty texts where it is not. */
export function getCorrectness(element: Element): { correctClass: string; correctIcon: string; correctIconColor: string } {
    // Some sites mark the field, others what stands around it.
    const mark = [element, element.parentElement]
        .map((marked) => marks.find(({ name }) => marked?.classList.contains(name)))
        .find(Boolean);

    return {
        correctClass: mark ? `core-question-${mark.name}` : '',
        correctIcon: mark?.icon ?? '',
        correctIconColor: mark?.color ?? '',
    };
}

export function replaceCorrectnessClasses(root: ParentNode): void {
    for (const { name } of marks) {
        root.querySelectorAll(`.${name}`).forEach(({ classList }) => classList.replace(name, `core-question-${name}`));
    }
}

export function replaceFeedbackClasses(root: ParentNode): void {
    for (const [name, own] of Object.entries(FEEDBACK)) {
        root.querySelectorAll(`.${name}`).forEach(({ classList }) => classList.add(own));
    }
}

/** Icons in place of pictures, also for those that have hidden feedback behind them. */
export function treatCorrectnessIcons(root: HTMLElement): void {
    for (const image of root.querySelectorAll<HTMLImageElement>('img.icon[src], img.questioncorrectnessicon[src]')) {
        const mark = marks.find(({ name }) => image.getAttribute('src')!.includes(name));
        if (!mark) {
            continue;
        }
        const icon = root.ownerDocument.createElement('i');
        icon.className = `icon fa ${mark.icon} text-${mark.color} fa-fw questioncorrectnessicon`;
        icon.title = image.title;
        icon.setAttribute('aria-label', image.title);
        icon.setAttribute('role', 'img');
        image.replaceWith(icon);
    }
    // Sites whose icons come from a font have no pictures.
    root.querySelectorAll('i.icon:is(.text-success, .text-warning, .text-danger)').forEach(({ classList }) =>
        classList.add('questioncorrectnessicon'),
    );
    for (const feedback of root.querySelectorAll(`.feedbackspan${UNSEEN}`)) {
        const icon = feedback.previousSibling;
        if (icon instanceof Element && (icon.classList.contains('icon') || icon.classList.contains('questioncorrectnessicon'))) {
            icon.classList.add('questioncorrectnessicon');
        }
    }
}
