import { ApplicationRef, DOCUMENT, ErrorHandler, inject, Injector, Service } from '@angular/core';
import { EventManagerPlugin } from '@angular/platform-browser';

/** Code of the framework's error for drawing while something is drawn. */
const IS_DRAWING = 101;

/**
 * Draws what people did before the next thing that they do. A field or a switch is only written anew when its value differs from the
 * one drawn last: on a busy phone, a text that is sent as soon as it is typed would stay in its field, and what is refused at once would
 * stay as it was tapped. A button that is to be tapped only once would take a second tap.
 */
@Service()
export class CoreDrawnEntries extends EventManagerPlugin {
    private readonly injector = inject(Injector);

    constructor() {
        super(inject(DOCUMENT));
    }

    start(): void {
        for (const type of ['input', 'ionChange']) {
            // Whoever else listens to the event comes first.
            window.addEventListener(type, () => queueMicrotask(this.draw));
        }
        for (const type of ['pointerdown', 'keydown']) {
            window.addEventListener(type, this.draw, { capture: true });
        }
    }

    /** What a template does when something was chosen may have failed, and be taken back, before the event gets to the window. */
    override supports(type: string): boolean {
        return type === 'change';
    }

    override addEventListener(
        element: HTMLElement,
        type: string,
        listener: (event: Event) => void,
        options?: object,
    ): () => void {
        const listenAndDraw = (event: Event) => {
            listener(event);
            this.draw();
        };
        element.addEventListener(type, listenAndDraw, options);

        return () => element.removeEventListener(type, listenAndDraw, options);
    }

    private readonly draw = (): void => {
        try {
            this.injector.get(ApplicationRef).tick();
        } catch (error) {
            // A field that goes before it was left tells of its change right then.
            if ((error as { code?: number }).code === IS_DRAWING) {
                return;
            }
            this.injector.get(ErrorHandler).handleError(error);
        }
    };
}
