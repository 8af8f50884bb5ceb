import { ApplicationRef, ErrorHandler, inject } from '@angular/core';

/**
 * Draws what people have entered before the next thing that they do. A field is only written anew when its value differs from the one
 * drawn last: on a busy phone, a text that is sent as soon as it is typed would stay in its field.
 */
export function drawEntriesAtOnce(): void {
    const app = inject(ApplicationRef);
    const errors = inject(ErrorHandler);
    const draw = () => {
        try {
            app.tick();
        } catch (error) {
            errors.handleError(error);
        }
    };
    for (const type of ['input', 'change']) {
        // Whoever else listens to the event comes first.
        window.addEventListener(type, () => queueMicrotask(draw));
    }
}
