import { Provider, Service } from '@angular/core';
import { ActionSheetController } from '@ionic/angular/action-sheet-controller';
import { AlertController } from '@ionic/angular/alert-controller';
import { LoadingController } from '@ionic/angular/loading-controller';
import { ToastController } from '@ionic/angular/toast-controller';
import type { AlertButton, AlertOptions } from '@ionic/angular';

/** An alert, toast or loading overlay as a test sees it. */
export interface TestOverlay extends HTMLElement {
    options: AlertOptions;
    isOpen: boolean;
    /** Presses the button with this text, as a user would who gave the inputs these values. */
    press(buttonText: string, values?: unknown): Promise<void>;
    present(): Promise<void>;
    dismiss(data?: unknown, role?: string): Promise<boolean>;
}

/**
 * Stands in for the toolkit's dialogs, which need a real browser. Inject it to see what was shown:
 * `TestBed.inject(TestOverlays).alerts.at(-1)`.
 */
@Service()
export class TestOverlays {
    readonly alerts: TestOverlay[] = [];
    readonly toasts: TestOverlay[] = [];
    readonly loadings: TestOverlay[] = [];
    readonly sheets: TestOverlay[] = [];

    /** The alert that was shown last, once there is one that is open. */
    async nextAlert(): Promise<TestOverlay> {
        await vi.waitUntil(() => this.alerts.at(-1)?.isOpen, { interval: 1 });

        return this.alerts.at(-1)!;
    }
}

function createOverlay(options: AlertOptions): TestOverlay {
    const willDismiss = Promise.withResolvers<unknown>();
    const didDismiss = Promise.withResolvers<unknown>();
    const overlay = document.createElement('div') as unknown as TestOverlay;
    overlay.innerHTML = '<h2 class="alert-title"></h2><div class="alert-message"></div>';
    overlay.children[0].textContent = options.header ?? '';
    overlay.children[1].textContent = String(options.message ?? '');

    return Object.assign(overlay, {
        options,
        isOpen: false,
        present: async () => {
            overlay.isOpen = true;
        },
        dismiss: async (data?: unknown, role?: string) => {
            const wasOpen = overlay.isOpen;
            overlay.isOpen = false;
            willDismiss.resolve({ data, role });
            await Promise.resolve();
            didDismiss.resolve({ data, role });

            return wasOpen;
        },
        press: async (text: string, values?: unknown) => {
            const button = options.buttons
                ?.map((entry): AlertButton => (typeof entry === 'string' ? { text: entry } : entry))
                .find((entry) => entry.text === text);
            if (!button) {
                throw new Error(`There is no button '${text}'.`);
            }
            if ((await button.handler?.(values)) !== false) {
                await overlay.dismiss({ values }, button.role);
            }
        },
        onWillDismiss: () => willDismiss.promise,
        onDidDismiss: () => didDismiss.promise,
    });
}

function provideController(token: unknown, list: 'alerts' | 'toasts' | 'loadings' | 'sheets'): Provider {
    return {
        provide: token,
        useFactory: (overlays: TestOverlays) => ({
            create: async (options: AlertOptions) => {
                const overlay = createOverlay(options);
                overlays[list].push(overlay);

                return overlay;
            },
        }),
        deps: [TestOverlays],
    };
}

export const testOverlays: Provider[] = [
    provideController(AlertController, 'alerts'),
    provideController(ToastController, 'toasts'),
    provideController(LoadingController, 'loadings'),
    provideController(ActionSheetController, 'sheets'),
];
