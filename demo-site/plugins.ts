// What is installed on the site to extend the app: the plug-ins in `plugins/`, as a school would get them from their authors.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import type { Call, ExternalFile } from './call.ts';
import type { CourseBuilder, School } from './school/build.ts';

/** What a method of a plug-in answers. */
export interface PluginContent {
    /** The first one is shown. */
    templates?: { id: string; html: string }[];
    javascript?: string;
    otherdata?: Record<string, string>;
    files?: ExternalFile[];
    restrict?: { courses?: number[]; users?: number[] };
    disabled?: boolean;
}

export interface SitePlugin {
    /** Its kind and name, such as `mod_logbook`. */
    component: string;
    addon: string;
    /** What it adds to the app, by name: see the site's documentation for authors of plug-ins. */
    handlers: Record<string, Record<string, unknown> | null>;
    /** Texts by language; templates name them `plugin.ADDON.identifier`. */
    lang: Record<string, Record<string, string>>;
    methods: Record<string, (call: Call, args: Record<string, string>) => PluginContent>;
    /** Style sheets by their paths on the site. */
    styles?: Record<string, string>;
    /** Whether it serves what others serve too: such a one is installed only by its name. */
    isRival?: boolean;
    /** Adds to the school what shows the plug-in. */
    school?(school: School): void;
}

/** All that there are, in the order of their files. */
export const availablePlugins: SitePlugin[] = [];

export async function collectPlugins(): Promise<void> {
    const folder = join(import.meta.dirname, 'plugins');
    const modules = await Promise.all(
        readdirSync(folder)
            .filter((name) => name.endsWith('.ts'))
            .sort()
            .map(
                (name) => import(/* @vite-ignore */ pathToFileURL(join(folder, name)).href) as Promise<{ plugins: SitePlugin[] }>,
            ),
    );
    availablePlugins.push(...modules.flatMap(({ plugins }) => plugins));
}

/** Whether a plug-in of the site brings a component, as its own or in place of another. */
export const isServed = (plugins: readonly SitePlugin[], wanted: string) =>
    plugins.some(
        ({ component, handlers }) =>
            component === wanted || Object.values(handlers).some((handler) => handler?.['brelvocomponent'] === wanted),
    );

/** A template with the name under which it is looked for first. */
export const template = (html: string) => [{ id: 'main', html }];

/** The section of this name in the course that shows what plug-ins bring. */
export function lab(school: School, section: string): CourseBuilder {
    const exists = [...school.site.courses.values()].some(({ shortname }) => shortname === 'HARBOUR');

    return (exists ? school.course('HARBOUR') : school.addCourse('HARBOUR', 'The harbour lab')).in(section);
}
