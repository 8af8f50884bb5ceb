import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Writes a file unless it holds this text already: an untouched one keeps its time, so that a watching build stays quiet. */
export function writeChanged(file: string, text: string): void {
    if (!existsSync(file) || readFileSync(file, 'utf8') !== text) {
        mkdirSync(dirname(file), { recursive: true });
        writeFileSync(file, text);
    }
}
