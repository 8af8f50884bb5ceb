import { signal, type WritableSignal } from '@angular/core';

import { keepTrying } from '@singletons/fetch-once';

/** Names that sites and their plugins still use for icons that the icon set has renamed since. */
const renamed: Record<string, string> = {
    'arrow-dropdown': 'caret-down',
    'arrow-dropdown-circle': 'caret-down-circle',
    'arrow-dropleft': 'caret-back',
    'arrow-dropleft-circle': 'caret-back-circle',
    'arrow-dropright': 'caret-forward',
    'arrow-dropright-circle': 'caret-forward-circle',
    'arrow-dropup': 'caret-up',
    'arrow-dropup-circle': 'caret-up-circle',
    'arrow-round-back': 'arrow-back',
    'arrow-round-down': 'arrow-down',
    'arrow-round-forward': 'arrow-forward',
    'arrow-round-up': 'arrow-up',
    bowtie: 'ribbon',
    chatboxes: 'chatbubbles',
    clock: 'time',
    'closed-captioning': 'logo-closed-captioning',
    contact: 'person-circle',
    contacts: 'people',
    'done-all': 'checkmark-done',
    fastforward: 'play-forward',
    filing: 'file-tray-full',
    'game-controller-a': 'game-controller',
    'game-controller-b': 'game-controller',
    hand: 'hand-left',
    'heart-empty': 'heart-outline',
    jet: 'airplane',
    'list-box': 'reader',
    lock: 'lock-closed',
    microphone: 'mic',
    more: 'ellipsis-vertical',
    outlet: 'extension-puzzle',
    paper: 'newspaper',
    photos: 'images',
    pie: 'pie-chart',
    'qr-scanner': 'qr-code',
    quote: 'chatbubble-ellipses',
    redo: 'arrow-redo',
    reorder: 'reorder-three',
    'return-left': 'return-down-back',
    'return-right': 'return-down-forward',
    reverse: 'swap-horizontal',
    rewind: 'play-back',
    'share-alt': 'arrow-redo',
    'skip-backward': 'play-skip-back',
    'skip-forward': 'play-skip-forward',
    stats: 'stats-chart',
    swap: 'swap-horizontal',
    switch: 'toggle',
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

/** Keeps the place of a picture that is on its way, or that there is not. */
const NO_PICTURE = 'data:image/svg+xml;utf8,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512"></svg>';

/** The pictures that came from files of their own, by the names of these. */
const fetched = new Map<string, WritableSignal<string>>();

async function fetchPicture(file: string): Promise<string> {
    const response = await fetch(file);
    if (!response.ok && response.status !== 404) {
        throw new Error(`${file}: ${response.status}`);
    }
    const picture = await response.text();

    return response.ok && picture.includes('<svg') ? `data:image/svg+xml;utf8,${picture}` : NO_PICTURE;
}

/**
 * The picture of an icon of the set, for who follows signals: most lie beside the app, and come when they are first asked for. The
 * toolkit's own way would keep one that failed as an empty one. Sites name icons too, so a name must be nothing else.
 */
export function getIconPicture(name: string): string | undefined {
    const current = currentIconName(name);
    const known = atHand.get(current);
    if (known || !/^[a-z0-9-]+$/.test(current)) {
        return known;
    }
    let picture = fetched.get(current);
    if (!picture) {
        const arrived = (picture = signal(NO_PICTURE));
        fetched.set(current, arrived);
        void keepTrying(() => fetchPicture(`svg/${current}.svg`)).then((found) => arrived.set(found));
    }

    return picture();
}
