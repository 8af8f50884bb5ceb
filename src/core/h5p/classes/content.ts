import { findPattern } from '@singletons/patterns';

import { CoreH5PContentValidator } from './content-validator';
import { CoreH5PDependencyTree } from './dependencies';
import { CoreH5PLibraryData, libraryToString } from './libraries';
import { CoreH5PPackageData } from './validator';

/** A content as it plays. */
export interface CoreH5PStoredContent {
    title: string;
    /** Name of the library that runs it. */
    library: string;
    isFullscreen: boolean;
    /** The checked parameters, as JSON. */
    params: string;
    metadata: object;
    /** The folders of all libraries that it needs, in the order in which they are loaded. */
    libraries: { name: string; isLoaded: boolean; hasStyles: boolean }[];
}

/** Checks the parameters of a package, and finds what it needs. Fails when a library is missing, or does not fit. */
export async function prepareContent(
    { main, mainLibrary, content }: CoreH5PPackageData,
    libraries: ReadonlyMap<string, CoreH5PLibraryData>,
): Promise<CoreH5PStoredContent> {
    const tree = new CoreH5PDependencyTree(libraries);
    const validator = new CoreH5PContentValidator(tree);
    const wrapped = content as { params?: unknown; metadata?: object };
    const library = libraryToString(mainLibrary);
    const value = { library, params: wrapped.params ?? content };
    validator.validateLibrary(value);
    (await findAddOns(libraries, value.params)).forEach((addOn) => tree.add(addOn));

    const needed = tree.getAll();
    const withoutStyles = new Set(
        needed.flatMap(({ library: { dropLibraryCss = [] } }) => dropLibraryCss.map(({ machineName }) => machineName)),
    );
    const { title, fullscreen } = tree.getLibrary(mainLibrary);

    return {
        title: main.title || title,
        library: value.library,
        isFullscreen: !!fullscreen,
        params: JSON.stringify(value.params),
        metadata: validator.validateMetadata({ ...main, ...wrapped.metadata }),
        libraries: needed.map((entry) => ({
            name: libraryToString(entry.library, true),
            isLoaded: entry.type === 'preloaded',
            hasStyles: !withoutStyles.has(entry.library.machineName),
        })),
    };
}

/** The newest version of each library that takes part by itself in contents with certain texts, such as formulas. */
async function findAddOns(libraries: ReadonlyMap<string, CoreH5PLibraryData>, params: unknown): Promise<CoreH5PLibraryData[]> {
    const isNewer = (a: CoreH5PLibraryData, b: CoreH5PLibraryData) =>
        a.machineName === b.machineName && (a.majorVersion - b.majorVersion || a.minorVersion - b.minorVersion) > 0;
    const all = [...libraries.values()];
    const texts = getTexts(params);
    const found: CoreH5PLibraryData[] = [];
    for (const library of all.filter((one) => !all.some((other) => isNewer(other, one)))) {
        const patterns = library.addTo?.content?.types?.flatMap(({ text }) => readPattern(text?.regex) ?? []) ?? [];
        for (const pattern of patterns) {
            // One after the other: each takes a worker of its own, and an author may write thousands.
            const isThere = await findPattern(pattern, texts);
            if (isThere) {
                found.push(library);
            }
            if (isThere !== false) {
                break;
            }
        }
    }

    return found;
}

/** Authors write a pattern plainly, or as "/pattern/flags". Content plays without an add-on whose pattern is none. */
function readPattern(regex?: string): RegExp | undefined {
    const [, source = regex, flags] = /^\/(.+)\/([a-z]*)$/s.exec(regex ?? '') ?? [];
    try {
        return source ? new RegExp(source, flags) : undefined;
    } catch {
        return undefined;
    }
}

function getTexts(value: unknown): string[] {
    if (typeof value === 'string') {
        return [value];
    }

    return value && typeof value === 'object' ? Object.values(value).flatMap(getTexts) : [];
}
