import { Observable } from 'rxjs';

/** The keyboard on the screen. */
export abstract class DeviceKeyboard {
    abstract show(): void;
    abstract hide(): void;
    /** Whether the bar with "previous", "next" and "done" is left out. */
    abstract hideFormAccessoryBar(hide: boolean): void;

    /** Gives the keyboard's height. */
    abstract onKeyboardShow(): Observable<{ keyboardHeight: number }>;
    abstract onKeyboardHide(): Observable<unknown>;
    abstract onKeyboardWillShow(): Observable<unknown>;
    abstract onKeyboardWillHide(): Observable<unknown>;
}
