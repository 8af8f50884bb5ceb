// Writes what is collected: the texts and modules of the features, and the licenses of packages. Builds, types and tests need them.
import { writeFeatures } from './features.ts';
import { writeLanguages } from './lang.ts';
import { writeLicenses } from './licenses.ts';

export function collect(): void {
    writeLanguages();
    writeFeatures();
    writeLicenses();
}

if (import.meta.main) {
    collect();
}
