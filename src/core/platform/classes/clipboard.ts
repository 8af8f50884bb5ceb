import { DeviceClipboard } from '@device/clipboard';

/**
 * The browser's clipboard and, where that is refused, a text area out of sight that holds a text only while it is copied. The area
 * alone would not do: a modal keeps the focus, and with it the selection, to itself.
 */
export class BrowserClipboard extends DeviceClipboard {
    private readonly copyArea = document.createElement('textarea');

    constructor() {
        super();

        this.copyArea.className = 'core-browser-copy-area';
        this.copyArea.setAttribute('aria-hidden', 'true');
        this.copyArea.tabIndex = -1;
        this.copyArea.style.cssText = 'position: fixed; top: 0; width: 1px; height: 1px; opacity: 0; pointer-events: none';
        document.body.append(this.copyArea);
    }

    async copy(text: string): Promise<void> {
        try {
            await navigator.clipboard.writeText(text);
        } catch {
            this.runCommand('copy', text);
        }
    }

    async paste(): Promise<string> {
        try {
            return await navigator.clipboard.readText();
        } catch {
            return this.runCommand('paste', '');
        }
    }

    /** Gives the text in the area after the command. */
    private runCommand(command: 'copy' | 'paste', text: string): string {
        const focused = document.activeElement;
        let isDone = false;
        try {
            this.copyArea.value = text;
            this.copyArea.select();
            isDone = document.execCommand(command);
        } catch {
            // Told below, like a refusal.
        }

        const result = this.copyArea.value;
        this.copyArea.value = '';
        if (focused instanceof HTMLElement) {
            focused.focus({ preventScroll: true });
        }
        if (!isDone) {
            throw undefined;
        }

        return result;
    }
}
