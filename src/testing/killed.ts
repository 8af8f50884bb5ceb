import { TestBed } from '@angular/core/testing';

import { CoreEditorDraftIdentity } from '@core/editor/classes/draft-keeper';
import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { DeviceDatabases } from '@device/databases';
import { CoreSyncProvider } from '@providers/sync';

import type { ActivityTests } from './activities';

/** A text that a user writes and sends, as `killInEachStep` needs to know it. */
export interface TestWriting {
    /** How the texts begin. */
    words?: string;
    draft: CoreEditorDraftIdentity;
    /** What is stored on the way, as the beginnings of the names of tables. */
    tables: string;
    /** Opens the form, fills it, and gives what sends it. */
    write(text: string): Promise<() => Promise<unknown>>;
    synchronise(): Promise<unknown>;
    /** What the site has of it, and of all others. */
    readSite(): Promise<(string | undefined)[]>;
    /** Whose refused work it becomes. */
    component: string;
    activityId: string | number;
}

/** Writes in the editor of a screen, as a user does who then looks at something else. */
export async function writeInEditor(screen: HTMLElement, text: string): Promise<void> {
    const find = () => screen.querySelector<HTMLElement>('core-rich-text-editor [role=textbox][contenteditable=true]');
    await vi.waitUntil(find);
    const area = find()!;
    area.innerHTML = `<p>${text}</p>`;
    area.dispatchEvent(new Event('input'));
    document.dispatchEvent(new Event('visibilitychange'));
}

/**
 * Sends texts, with the app killed before the first step of storing, before the second, and so on, until one is sent without a kill.
 * Gives for each in how many places it is afterwards: as a draft, on the site, and beside what the site refused.
 */
export async function killInEachStep(tests: ActivityTests, writing: TestWriting): Promise<number[]> {
    const { contextLevel, contextInstanceId, elementId, extraParams } = writing.draft;
    const readDraft = async () => {
        const drafts = TestBed.inject(CoreEditorOfflineProvider);
        const key = [contextLevel, contextInstanceId, elementId, extraParams] as const;

        return (await drafts.getDraft(...key, tests.siteId).catch(() => undefined))?.drafttext ?? '';
    };
    // The emulated browser lacks it.
    document.execCommand = () => true;
    const places: number[] = [];
    for (let isDone = false; !isDone;) {
        const text = `${writing.words ?? 'Killed'} before step ${places.length + 1}.`;
        const send = await writing.write(text);
        await vi.waitUntil(async () => (await readDraft()).includes(text));
        const death = dieBefore(places.length + 1, writing.tables);
        const sending = send().then(
            () => true,
            () => true,
        );
        isDone = await Promise.race([sending, death.then(() => false)]);
        await tests.restart();
        const draft = await readDraft();
        // What may still be on its way is asked for again a little later.
        await vi.waitFor(() => writing.synchronise(), { interval: 500 });
        const place = { activityId: writing.activityId };
        const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(writing.component, place, tests.siteId);
        const found = [draft, ...(await writing.readSite()), ...refused.map((work) => work.text)];
        places.push(found.filter((one) => one?.includes(text)).length);
    }

    return places;
}

/** Has the app die before it stores anything for the nth time from now on. */
function dieBefore(step: number, tables: string): Promise<void> {
    const databases = TestBed.inject(DeviceDatabases);
    const run = databases.run.bind(databases);
    const { promise: death, resolve: die } = Promise.withResolvers<void>();
    const isStep = new RegExp(`^(?!SELECT).*(editor_draft|outbox|${tables})`, 'is');
    let count = 0;
    databases.run = async (name, statements) => {
        if (statements.some(([sql]) => isStep.test(sql)) && ++count >= step) {
            die();

            return new Promise(() => undefined);
        }

        return run(name, statements);
    };

    return death;
}
