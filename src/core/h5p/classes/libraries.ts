import type { CoreH5PSemanticsField } from './semantics';

/** What tells a library from others. A newer patch takes the place of an older one. */
export interface CoreH5PLibraryBasicData {
    machineName: string;
    majorVersion: number;
    minorVersion: number;
}

/** What packages and stored libraries tell of themselves. */
export interface CoreH5PLibraryData extends CoreH5PLibraryBasicData {
    title: string;
    patchVersion: number;
    runnable?: number;
    fullscreen?: number;
    preloadedJs?: { path: string }[];
    preloadedCss?: { path: string }[];
    /** Libraries whose styles this one makes needless. */
    dropLibraryCss?: { machineName: string }[];
    preloadedDependencies?: CoreH5PLibraryBasicData[];
    dynamicDependencies?: CoreH5PLibraryBasicData[];
    editorDependencies?: CoreH5PLibraryBasicData[];
    /** In which contents the library takes part by itself. */
    addTo?: { content?: { types?: { text?: { regex?: string } }[] } } | null;
    /** How its parameters are built. */
    semantics?: CoreH5PSemanticsField[];
}

/** The text by which contents name a library, such as "H5P.Text 1.1", or that of its folder, "H5P.Text-1.1". */
export function libraryToString({ machineName, majorVersion, minorVersion }: CoreH5PLibraryBasicData, isFolder = false): string {
    return `${machineName}${isFolder ? '-' : ' '}${majorVersion}.${minorVersion}`;
}

/** Reads either text; nothing if it is none. */
export function libraryFromString(text: string): CoreH5PLibraryBasicData | undefined {
    const [, machineName, major, minor] = /^([\w.-]{1,255})[ -](\d{1,5})\.(\d{1,5})$/.exec(text) ?? [];

    return machineName ? { machineName, majorVersion: Number(major), minorVersion: Number(minor) } : undefined;
}

/** Some packages write numbers as texts. */
export const isVersion = (value: unknown): boolean => /^\d{1,9}$/.test(String(value));

/** Whether the names and versions are what they should be: folders and addresses are made of them. */
export function isLibrary(data: Partial<CoreH5PLibraryBasicData> | undefined): data is CoreH5PLibraryBasicData {
    return (
        typeof data?.machineName === 'string' &&
        /^[\w-][\w.-]{0,254}$/.test(data.machineName) &&
        isVersion(data.majorVersion) &&
        isVersion(data.minorVersion)
    );
}
