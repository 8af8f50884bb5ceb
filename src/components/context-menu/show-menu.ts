import { focusFirstEntry } from './first-entry';

/** Shows a menu, and gives what is chosen in it. */
export async function showMenu<Choice>(menu: HTMLIonPopoverElement): Promise<Choice | undefined> {
    const opener = findFocused();
    await menu.present();
    focusFirstEntry(menu);
    const { data } = await menu.onWillDismiss<Choice>();
    // At once: a choice may open a form, which would lead a focus that comes back below it to its own first button, "Cancel".
    menu.classList.add('ion-disable-focus-trap');
    opener?.focus({ preventScroll: true });

    return data;
}

/** Also inside the toolkit's buttons. */
function findFocused(): HTMLElement | undefined {
    let focused = document.activeElement;
    while (focused?.shadowRoot?.activeElement) {
        focused = focused.shadowRoot.activeElement;
    }

    return focused && focused !== document.body ? (focused as HTMLElement) : undefined;
}
