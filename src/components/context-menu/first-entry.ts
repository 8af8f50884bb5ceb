/** Leads the focus into a menu that has opened: to what is in force, or to the first entry. */
export function focusFirstEntry(menu: HTMLElement): void {
    // Whoever is quick has gone on to another entry by now.
    if (!document.activeElement?.closest('[role^=menuitem]')) {
        const entry =
            menu.querySelector<HTMLElement>('[aria-checked=true]') ?? menu.querySelector<HTMLElement>('[role^=menuitem]');
        entry?.focus();
    }
}
