import { CoreError } from '@classes/error';

import { CoreH5PLibraryBasicData, CoreH5PLibraryData, libraryToString } from './libraries';

export type CoreH5PDependencyType = 'preloaded' | 'dynamic' | 'editor';

/** A library that a content needs, and when it is loaded: lower weights first. */
export interface CoreH5PDependencyTreeEntry<Library extends CoreH5PLibraryData = CoreH5PLibraryData> {
    library: Library;
    type: CoreH5PDependencyType;
    weight: number;
}

/** All libraries that a content needs. A library comes after those that it needs itself. */
export class CoreH5PDependencyTree<Library extends CoreH5PLibraryData = CoreH5PLibraryData> {
    /** By type and machine name: the first version that is met counts. */
    private readonly entries = new Map<string, CoreH5PDependencyTreeEntry<Library>>();
    private nextWeight = 1;

    /** @param libraries All libraries that are there, by the names of their folders. */
    constructor(private readonly libraries: ReadonlyMap<string, Library>) {}

    /** A library as it is wanted, or else the newest version that is there: contents and libraries may each name one of their own. */
    findLibrary(wanted: CoreH5PLibraryBasicData): Library | undefined {
        const versions = () =>
            [...this.libraries.values()]
                .filter(({ machineName }) => machineName === wanted.machineName)
                .sort((a, b) => a.majorVersion - b.majorVersion || a.minorVersion - b.minorVersion);

        return this.libraries.get(libraryToString(wanted, true)) ?? versions().at(-1);
    }

    /** Fails when the library is not there. */
    getLibrary(library: CoreH5PLibraryBasicData): Library {
        const found = this.findLibrary(library);
        if (!found) {
            throw new CoreError(`Library not found: ${libraryToString(library)}`);
        }

        return found;
    }

    /** Adds a library with all that it needs. */
    add(library: Library, type: CoreH5PDependencyType = 'preloaded'): void {
        const key = `${type}-${library.machineName}`;
        if (this.entries.has(key)) {
            return;
        }
        const entry = { library, type, weight: 0 };
        // Libraries may need each other.
        this.entries.set(key, entry);
        for (const kind of ['dynamic', 'preloaded', 'editor'] as const) {
            const recorded = kind === 'preloaded' && type === 'editor' ? 'editor' : kind;
            for (const name of library[`${kind}Dependencies`] ?? []) {
                // Packages come without what only editors need, and some without more.
                const needed = this.findLibrary(name);
                if (needed) {
                    this.add(needed, recorded);
                }
            }
        }
        entry.weight = this.nextWeight++;
    }

    /** In the order in which they are loaded. */
    getAll(): CoreH5PDependencyTreeEntry<Library>[] {
        return [...this.entries.values()].sort((a, b) => a.weight - b.weight);
    }
}
