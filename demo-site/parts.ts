// Collects what the components of the site bring: whatever lies in `ws/` is a part of the site.
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import type { ContentEntry } from './activities.ts';
import type { Call } from './call.ts';
import type { WsFunction } from './functions.ts';
import { collectPlugins } from './plugins.ts';
import type { School } from './school/build.ts';
import type { Module } from './state.ts';

/** What a component brings beside its functions: the export `part` of its file. */
export interface Part {
    /** The files and addresses that a course lists for an activity of this kind. */
    contents?(call: Call, module: Module): ContentEntry[];
    /** What a course tells of an activity of this kind besides: HTML for its row, and data for apps. */
    row?(call: Call, module: Module): { afterlink?: string; customdata?: unknown };
    /** Adds to the school: activities, what is in them, and what people have done there. */
    school?(school: School): void;
}

/** All web-service functions, by name. */
export const functions: Record<string, WsFunction> = {};

/** The parts of the components, by name, such as `mod_page`. */
export const parts: Record<string, Part> = {};

let collecting: Promise<unknown> | undefined;

/** Completes when `functions` and `parts` are filled, and the plug-ins known. */
export async function collectParts(): Promise<void> {
    await (collecting ??= Promise.all([collect(join(import.meta.dirname, 'ws')), collectPlugins()]));
}

async function collect(folder: string): Promise<void> {
    const found = readdirSync(folder, { withFileTypes: true })
        .map((entry) => ({
            component: entry.name.replace(/\.ts$/, ''),
            file: join(folder, entry.name, entry.isDirectory() ? 'index.ts' : ''),
        }))
        .filter(({ file }) => file.endsWith('.ts') && !file.endsWith('.spec.ts') && existsSync(file))
        .sort((one, other) => (one.component < other.component ? -1 : 1));
    const modules = await Promise.all(
        found.map(({ file }) => import(/* @vite-ignore */ pathToFileURL(file).href) as Promise<Record<string, unknown>>),
    );
    modules.forEach(({ part, ...others }, index) => {
        const { component } = found[index];
        parts[component] = (part as Part | undefined) ?? {};
        for (const [name, value] of Object.entries(others)) {
            if (!name.startsWith(`${component}_`)) {
                throw new Error(
                    `The demo site's ${component} exports '${name}', which is neither its 'part' nor a function of its own.`,
                );
            }
            functions[name] = value as WsFunction;
        }
    });
}
