// What the app and a player say to each other. Whatever the player may say, the package in it may say too.

/** The first message, with the port for all that follow. */
export interface PlayerStart {
    /** Tells packages apart that share an origin. */
    name: string;
    /**
     * The page to begin with, as an address relative to the package. Without it the player only gets ready to open without a
     * network and, if an interface is named, hands over what was never confirmed.
     */
    start?: string;
    /**
     * Removes what packages have stored here, in place of playing one: "stored" leaves what was never confirmed, "all" leaves nothing
     * of this one.
     */
    clear?: 'all' | 'stored';
    /** What the player itself says, in the user's language. */
    texts?: { questionsHidden: string; open: string };
    /** The package, if it is stored as one file. */
    archive?: File;
    /** What the package may call, by its name in `interfaces.ts`, and what the app knows for it. */
    interface?: {
        name: string;
        data: Record<string, string>;
        /** Whether the app has fetched all that was left here before. What still lies here is old: a browser that was killed forgot that. */
        hasAll?: boolean;
    };
}

export type MessageToPlayer =
    | { type: 'close' }
    /**
     * Changes up to this number are stored for good. It also tells when nobody sees the package any more, which goes on when somebody does:
     * a player that is still of an earlier build takes every other message for the end.
     */
    | { type: 'stored'; number: number; isHidden?: boolean };

export type MessageToApp =
    /** Wants a file of the package. The answer, a file or null, goes through the port that comes along. */
    | { type: 'file'; path: string }
    | { type: 'loaded' }
    /** The user follows a link that leads out of the package. */
    | { type: 'open'; url: string }
    | { type: 'changes'; number: number; changes: Record<string, string> }
    /** How high the content is, in pixels, from packages that grow with it. */
    | { type: 'height'; height: number }
    /** The package wants to listen, which no package may. */
    | { type: 'microphone' }
    | { type: 'closed' }
    /** A browser that keeps pages of other domains from storing anything leaves no room for a package. */
    | { type: 'failed'; reason: string; isStorageBlocked?: boolean };

/** The service worker asks the players for a file; it comes back through the port that comes along. */
export interface FileQuestion {
    name: string;
    path: string;
    /** Whether a frame shows it, and so the answer must bring our script. */
    isPage?: boolean;
}

/** Where the files of the package with this name lie on the player's origin. */
export const filesPath = (name: string) => `/files/${name}/`;

/** A page without anything, which the service worker gives. */
export const EMPTY_PAGE = '/empty';

/** The path that an address means, or what stands there where it is none: "50%.html". */
export function decodePath(path: string): string {
    try {
        return decodeURIComponent(path);
    } catch {
        return path;
    }
}
