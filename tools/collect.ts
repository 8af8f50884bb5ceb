// Writes what is collected from the folders of the features: their texts and their modules. Builds, types and tests need both.
import { writeFeatures } from './features.ts';
import { writeLanguages } from './lang.ts';

export function collect(): void {
    writeLanguages();
    writeFeatures();
}

if (import.meta.main) {
    collect();
}
