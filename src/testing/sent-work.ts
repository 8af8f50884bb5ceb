import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import type { CoreSyncBaseProvider } from '@providers/sync/base-sync';
import type { CoreOutbox } from '@providers/sync/outbox';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { REFUSED_WORK_TABLE } from '@providers/sync/tables';

import { ActivityTests, useActivities } from './activities';
import { logIn } from './demo-site';
import { setOnline } from './network';

/** One piece of work, about something that the site has. */
export interface SentWork<Answer = unknown> {
    sync: CoreSyncBaseProvider;
    outbox: CoreOutbox<never>;
    /** The same piece of work each time, with another text. */
    write(text: string): Promise<object> | object;
    /** Makes a row one of a later try in the same form, if that makes another item of it. */
    tryAgain?(row: never): object;
    /** What the site has where it would be. */
    read: [method: string, params: Record<string, unknown>];
    /** Takes what there can be of the work out of that answer; the whole of it by default. */
    pick?(answer: Answer): unknown[];
    /** How often a text stands in that for each time that the site has it; once by default. */
    repeats?: number;
    /** The same as the screen reads it, each thing for itself. */
    show(): Promise<unknown[]>;
}

export interface SentWorkKind {
    /** The name of the activity that it belongs to, if any. */
    activity?: string;
    /** Who does it; the student by default. */
    by?: 'teacher';
    sentBy: string;
    /** Goes in place of that on sites that lack it. */
    otherwiseSentBy?: string;
    make(id: number, courseid: number, tests: ActivityTests): Promise<SentWork<never>> | SentWork<never>;
    /**
     * What becomes of a later version when the site has the one before: it takes its place by default. "refused" comes back to its
     * writer, and "another" is another piece of work.
     */
    later?: 'refused' | 'another';
    /** Whether people may do the same again, so that the site has it twice; in some places only once the first has gone. */
    isRepeatable?: boolean | 'later';
    /** Whether nobody can take it back while it waits. */
    isKept?: boolean;
    /** Whether it is always done on the device first. */
    needsDevice?: boolean;
    /** Whether it stays on the device when the site refuses it, until the user gives it up. */
    staysWhenRefused?: boolean;
    /** Whether nothing of it could be read again if the site refuses it. */
    isWordless?: boolean;
}

const VERSIONS = ['Alpha', 'Omega'];

/** Takes each kind of work through the same fates. Site and screen must agree after each. */
export function describeFates(modules: Type<unknown>[], kinds: Record<string, SentWorkKind>): void {
    const tests = useActivities(...modules);

    const open = async (kind: string) => {
        const { activity, by, make } = kinds[kind];
        const username = by ?? 'student';
        const siteId = by ? await logIn(tests.site.url, by) : tests.siteId;
        const module = activity ? await tests.getModule(activity) : undefined;
        const made = await make(Number(module?.instance), module?.course ?? 0, tests);
        const { sync, outbox, write, read, repeats = 1, show } = made;
        const pick = made.pick as ((answer: unknown) => unknown[]) | undefined;
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(siteId);
        const rows: object[] = [];
        const again = async (text: string) => {
            const row = await write(text);

            return made.tryAgain?.(row as never) ?? row;
        };
        const submit = (row: object) =>
            outbox.submit(row as never, siteId).then(
                ({ sent }) => (sent ? 'sent' : 'kept'),
                ({ message }: Error) => message,
            );
        const countOnSite = async () => {
            const found = await tests.site.control.act(username, ...read);
            const answer = JSON.stringify(pick ? pick(found) : found);

            return VERSIONS.map((text) => (answer.split(text).length - 1) / repeats);
        };
        // Whoever writes there has seen what was there before.
        await show();

        return {
            countOnSite,
            submit: async (text: string) => {
                rows.unshift(await write(text));

                return submit(rows[0]);
            },
            /** The same words in another piece of work. */
            submitAgain: async (text: string) => submit(await again(text)),
            /** Whether what people do of this kind is to write. */
            isWriting: async () => JSON.stringify(await write('Al pha')).includes('Al pha'),
            /** Somebody taps again, since the line went dead before anybody could ask what became of the first. */
            submitTwice: async () => {
                const { control } = tests.site;
                const { options } = outbox as unknown as { options: { send: (...args: unknown[]) => Promise<unknown> } };
                const { send } = options;
                control.fail('truncated', kinds[kind].sentBy, 1);
                options.send = (...args) => send(...args).finally(() => control.fail('cut'));
                const row = await write('Alpha');
                const first = await submit(row);
                options.send = send;
                control.behave();

                return [first, await submit(made.tryAgain?.(row as never) ?? row)];
            },
            withdraw: () => outbox.withdraw(rows[0] as never, siteId),
            readSiteInfo: () => TestBed.inject(CoreSitesProvider).updateSiteInfo(siteId),
            syncNow: () => sync.syncWaiting(siteId).catch(() => undefined),
            /** How often each version is on the site, and on the screen of somebody without a connection, and what waits or was given back. */
            look: async () => {
                const onSite = await countOnSite();
                const refused = await db.getAllRecords<{ text: string }>(REFUSED_WORK_TABLE);
                const waiting = (await (await outbox['openRows'](siteId)).getAll()).length > 0;
                setOnline(false);
                const shown = (await show().catch(() => [])).map((thing) => JSON.stringify(thing));
                setOnline(true);

                return {
                    onSite,
                    onScreen: VERSIONS.map((text) => shown.filter((thing) => thing.includes(text)).length),
                    waiting,
                    refused: refused.map(({ text }) => /Alpha|Omega/.exec(text)?.[0]),
                };
            },
            getWarnings: async () =>
                (await db.getAllRecords<{ warning: string }>(REFUSED_WORK_TABLE)).map(({ warning }) => warning),
            readCourse: async () => {
                const courses = TestBed.inject(CoreCourseProvider);
                const sections = await courses.getSections(module!.course!, false, true, undefined, siteId);

                return courses.getSectionsModules(sections).map(({ name }) => name);
            },
            rename: (name: string) => tests.site.control.changeModule(module!.id, { name }),
            hide: (isShown = false) =>
                by
                    ? tests.site.control.setMember(by, module!.course!, isShown ? by : undefined)
                    : tests.site.control.changeModule(module!.id, { visible: isShown }),
        };
    };

    describe.each(Object.keys(kinds))('%s', (kind) => {
        const { activity, isKept, isRepeatable, isWordless, later, needsDevice, otherwiseSentBy, sentBy, staysWhenRefused } =
            kinds[kind];
        const is = (alpha: number, omega = 0, refused: string[] = []) => ({
            onSite: [alpha, omega],
            onScreen: [alpha, omega],
            waiting: false,
            refused: isWordless ? refused.map(() => undefined) : refused,
        });
        const loseAnswer = () => tests.site.control.fail('truncated', sentBy, 1);

        it('taken', async () => {
            const work = await open(kind);
            expect([await work.submit('Alpha'), await work.look()]).toEqual(['sent', is(1)]);
        });

        it('answer lost, and taken back too late', async () => {
            const work = await open(kind);
            loseAnswer();
            expect(await work.submit('Alpha')).toBe('kept');
            if (!isKept) {
                expect([await work.withdraw(), await work.look()]).toEqual([false, is(1)]);
            }
            await work.syncNow();
            expect(await work.look()).toEqual(is(1));
        });

        it('never arrived, and sent later', async () => {
            const work = await open(kind);
            tests.site.control.fail('cut', sentBy, 1);
            expect([await work.submit('Alpha'), await work.countOnSite()]).toEqual(['kept', [0, 0]]);
            // Whose account is suspended is refused everything, which says nothing about the work.
            tests.site.control.suspend(kinds[kind].by ?? 'student');
            await work.syncNow();
            tests.site.control.suspend(kinds[kind].by ?? 'student', false);
            await work.syncNow();
            expect(await work.look()).toEqual(is(1));
        });

        it('kept waiting by a function that is switched off, of which people hear', async () => {
            const work = await open(kind);
            const allow = (isAllowed: boolean) =>
                [sentBy, otherwiseSentBy].forEach((name) => name && tests.site.control.allow(name, isAllowed));
            allow(false);
            expect(await work.submit('Alpha')).toBe('kept');
            // From then on the app knows, and does not ask the site.
            await work.readSiteInfo();
            await work.syncNow();
            await work.syncNow();
            await work.syncNow();
            expect(await work.getWarnings()).toEqual([expect.stringContaining('They stay on this device')]);
            allow(true);
            await work.readSiteInfo();
            await work.syncNow();
            expect(await work.look()).toEqual(is(1));
        });

        it.skipIf(!activity)('shown on the page of its course once it was sent later', async () => {
            const work = await open(kind);
            const { readCourse, rename } = work;
            await readCourse();
            // Stands for all that the site may do then: marks, grades, locks.
            rename('Done');
            tests.site.control.fail('cut', sentBy, 1);
            expect([await work.submit('Alpha'), await readCourse()]).toEqual(['kept', expect.not.arrayContaining(['Done'])]);
            await work.syncNow();
            expect(await readCourse()).toContain('Done');
            rename(activity!);
            setOnline(false);
            expect(await readCourse()).toContain('Done');
            setOnline(true);
        });

        it.skipIf(later === 'another')('changed meanwhile', async () => {
            const work = await open(kind);
            loseAnswer();
            await work.submit('Alpha');
            setOnline(false);
            expect(await work.submit('Omega')).toBe('kept');
            setOnline(true);
            // Where sites can't change it, it goes anew.
            loseAnswer();
            await work.syncNow();
            await work.syncNow();
            expect(await work.look()).toEqual(later === 'refused' ? is(1, 0, ['Omega']) : is(0, 1));
        });

        it.skipIf(later)('corrected by no letter', async ({ skip }) => {
            const work = await open(kind);
            skip(!(await work.isWriting()), 'Nobody writes');
            loseAnswer();
            await work.submit('Al pha');
            setOnline(false);
            expect(await work.submit('Alpha')).toBe('kept');
            setOnline(true);
            await work.syncNow();
            expect(await work.look()).toEqual(is(1));
        });

        it.skipIf(!isRepeatable)('never arrived, though the same words were there before', async () => {
            const work = await open(kind);
            expect(await work.submit('Alpha')).toBe('sent');
            tests.site.control.fail('cut', sentBy, 1);
            expect(await work.submitAgain('Alpha')).toBe('kept');
            await work.syncNow();
            expect(await work.look()).toEqual(is(2));
        });

        it.skipIf(isRepeatable !== true)('two with the same words, of which one never arrived', async () => {
            const work = await open(kind);
            loseAnswer();
            expect(await work.submit('Alpha')).toBe('kept');
            tests.site.control.fail('cut', sentBy, 1);
            expect(await work.submitAgain('Alpha')).toBe('kept');
            await work.syncNow();
            await work.syncNow();
            expect(await work.look()).toEqual(is(2));
        });

        it.skipIf(!activity || staysWhenRefused)('refused, and activity gone', async () => {
            const work = await open(kind);
            setOnline(false);
            await work.submit('Alpha');
            setOnline(true);
            work.hide();
            await work.syncNow();
            work.hide(true);
            expect(await work.look()).toEqual(is(0, 0, ['Alpha']));
            work.hide();
            // Who waits hears it at once, and has the text in the form.
            expect(await work.submit('Omega')).not.toMatch(/^(sent|kept)$/);
            work.hide(true);
            expect(await work.look()).toEqual(is(0, 0, ['Alpha']));
        });

        it.skipIf(needsDevice)('tapped twice where nothing may be stored', async () => {
            vi.spyOn(CoreSite.prototype, 'isOfflineDisabled').mockReturnValue(true);
            const work = await open(kind);
            const [first, second] = await work.submitTwice();
            expect([first, second]).toEqual([expect.not.stringMatching(/^(sent|kept)$/), 'sent']);
            expect(await work.countOnSite()).toEqual([1, 0]);
        });
    });
}
