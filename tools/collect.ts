// Writes what is collected: the texts and modules of the features, what sites may use of them, and the licenses of packages. Builds, types and tests need them.
import { writeFeatures } from './features.ts';
import { writeLanguages } from './lang.ts';
import { writeLicenses } from './licenses.ts';
import { installMissing } from './packages.ts';
import { writeSiteScope } from './site-scope.ts';

export function collect(): void {
    installMissing();
    writeLanguages();
    writeFeatures();
    writeLicenses();
    writeSiteScope();
}

if (import.meta.main) {
    collect();
}
