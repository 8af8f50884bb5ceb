import { CoreError } from '@classes/error';

import { PackedPackage } from '../../../player/archive';
import { CoreH5PLibraryBasicData, CoreH5PLibraryData, isLibrary, isVersion } from './libraries';

/** What a package says about itself. */
export interface CoreH5PMainJsonData {
    title?: string;
    mainLibrary: string;
    preloadedDependencies?: CoreH5PLibraryBasicData[];
    /** Who made it and what may be done with it: the same names as in the metadata of a content. */
    [name: string]: unknown;
}

/** What the app reads of a package before it is played. */
export interface CoreH5PPackageData {
    main: CoreH5PMainJsonData;
    /** The library that runs the content. */
    mainLibrary: CoreH5PLibraryBasicData;
    /** The parameters of the content. */
    content: unknown;
    /** The libraries that came along, by the names of their folders. */
    libraries: Map<string, CoreH5PLibraryData>;
}

const refuse = (reason: string) => new CoreError(reason);

/** Reads a package, and refuses one whose names would lead elsewhere. */
export async function readPackage(archive: PackedPackage): Promise<CoreH5PPackageData> {
    const names = [...archive.entries.keys()];
    if (names.some((name) => name.startsWith('/') || name.split('/').includes('..'))) {
        throw refuse('The package holds files outside of its folder.');
    }
    const folders = [...new Set(names.filter((name) => name.includes('/')).map((name) => name.split('/')[0]))].filter(
        (name) => name !== 'content' && !/^[._]/.test(name),
    );
    const [main, content, ...libraries] = await Promise.all([
        readJson<CoreH5PMainJsonData>(archive, 'h5p.json'),
        readJson(archive, 'content/content.json'),
        ...folders.map((folder) => readLibrary(archive, folder)),
    ]);
    const mainLibrary = main.preloadedDependencies?.find(({ machineName }) => machineName === main.mainLibrary);
    if (!isLibrary(mainLibrary)) {
        throw refuse(`Missing required library: ${main.mainLibrary}`);
    }

    return { main, mainLibrary, content, libraries: new Map(libraries.map((library, index) => [folders[index], library])) };
}

async function readLibrary(archive: PackedPackage, folder: string): Promise<CoreH5PLibraryData> {
    const [library, semantics] = await Promise.all([
        readJson<CoreH5PLibraryData>(archive, `${folder}/library.json`),
        readJson<CoreH5PLibraryData['semantics']>(archive, `${folder}/semantics.json`).catch(() => undefined),
    ]);
    const dependencies = [library.preloadedDependencies, library.dynamicDependencies, library.editorDependencies];
    const files = [...(library.preloadedJs ?? []), ...(library.preloadedCss ?? [])];
    if (
        !isLibrary(library) ||
        !isVersion(library.patchVersion) ||
        !dependencies.flatMap((list) => list ?? []).every(isLibrary) ||
        files.some(({ path }) => typeof path !== 'string' || /^[/\\]|^\w+:|(^|[/\\])\.\.([/\\]|$)/.test(path.trim()))
    ) {
        throw refuse(`The library in ${folder} is not valid.`);
    }

    return { ...library, patchVersion: Number(library.patchVersion), semantics };
}

async function readJson<T>(archive: PackedPackage, name: string): Promise<T> {
    const file = await archive.get(name);
    if (!file) {
        throw refuse(`${name} is missing.`);
    }
    let data: T | null;
    try {
        // Some editors begin files with a mark of the byte order, which `text()` drops.
        data = JSON.parse(await file.text()) as T | null;
    } catch {
        data = null;
    }
    if (data === null) {
        throw refuse(`Error parsing JSON file: ${name}`);
    }

    return data;
}
