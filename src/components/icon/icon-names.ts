/** Names that sites and their plugins still use for icons that the icon set has renamed since. */
const renamed: Record<string, string> = {
    'arrow-dropdown': 'caret-down',
    'arrow-dropleft': 'caret-back',
    'arrow-dropright': 'caret-forward',
    'arrow-dropup': 'caret-up',
    clock: 'time',
    contact: 'person-circle',
    contacts: 'people',
    'done-all': 'checkmark-done',
    hand: 'hand-left',
    lock: 'lock-closed',
    more: 'ellipsis-vertical',
    outlet: 'extension-puzzle',
    paper: 'newspaper',
    photos: 'images',
    'qr-scanner': 'qr-code',
    redo: 'arrow-redo',
    'return-left': 'return-down-back',
    reverse: 'swap-horizontal',
    stats: 'stats-chart',
    swap: 'swap-horizontal',
    text: 'chatbubble',
    undo: 'arrow-undo',
    unlock: 'lock-open',
};

/** Icons of the font that the icon set has too. With these, nobody loads the font for the main menu or a list of grades. */
const alsoInSet: Record<string, string> = {
    'fa-folder': 'folder',
    'fa-newspaper-o': 'newspaper-outline',
    'fa-square-o': 'square-outline',
    'fa-tasks': 'list',
};

/** The name under which the icon set knows an icon now. */
export function currentIconName(name: string): string {
    const plain = name.replace(/^(ios|md)-/, '');

    return renamed[plain] ?? alsoInSet[plain] ?? plain;
}

/** The pictures of icons that came with a script, by their names. */
const atHand = new Map<string, string>();

/**
 * Takes icons that came with a script, as the set exports them: the first screens of an account show some twenty, and would otherwise
 * fetch each on its own.
 */
export function keepIcons(icons: Record<string, string>): void {
    for (const [name, picture] of Object.entries(icons)) {
        atHand.set(
            name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`),
            picture,
        );
    }
}

/** Where to find an icon of the set; most lie beside the app. Sites name icons too, so a name must be nothing else. */
export function getIconFile(name: string): string | undefined {
    const current = currentIconName(name);
    const picture = atHand.get(current);
    if (picture) {
        return picture;
    }

    return /^[a-z0-9-]+$/.test(current) ? `svg/${current}.svg` : undefined;
}
