import { DeviceClipboard } from '@device/clipboard';

/** Copies and pastes through a text area out of sight, which holds a text only while that is done. */
export class ClipboardMock extends DeviceClipboard {
    private readonly copyArea = document.createElement('textarea');

    constructor() {
        super();

        this.copyArea.className = 'core-browser-copy-area';
        this.copyArea.setAttribute('aria-hidden', 'true');
        this.copyArea.tabIndex = -1;
        document.body.append(this.copyArea);
    }

    async copy(text: string): Promise<void> {
        this.copyArea.value = text;
        this.runCommand('copy');
    }

    async paste(): Promise<string> {
        this.copyArea.value = '';

        return this.runCommand('paste');
    }

    /** Gives the text in the area after the command. */
    private runCommand(command: 'copy' | 'paste'): string {
        const focused = document.activeElement;
        let isDone = false;
        try {
            this.copyArea.select();
            isDone = document.execCommand(command);
        } catch {
            // Told below, like a refusal.
        }

        const text = this.copyArea.value;
        this.copyArea.value = '';
        if (focused instanceof HTMLElement) {
            focused.focus({ preventScroll: true });
        }
        if (!isDone) {
            throw undefined;
        }

        return text;
    }
}
