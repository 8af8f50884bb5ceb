import { offerScorm12 } from './scorm-12';

/** What an interface has to answer the package from, at once, and how it hands on what the package changes. */
export interface InterfaceStore {
    /** What the app knew at the start, with what was changed before and had not reached it. */
    data: Record<string, string>;
    change(name: string, value: string): void;
}

/**
 * What packages may call, by name. Each puts its object where packages look for it: into the window of the player, in which they
 * arrive when they climb from `parent` to `parent`.
 */
export const interfaces: Record<string, (player: Window, store: InterfaceStore) => void> = {
    scorm12: offerScorm12,
    /** For `h5p.ts`, which stands in the frame and changes a number for each result. */
    h5p: (player, store) => Object.assign(player, { quenlarkContent: store }),
};
