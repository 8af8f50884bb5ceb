import { TestBed } from '@angular/core/testing';

import { CoreFileProvider } from '@providers/file';
import { CoreFileSessionProvider } from '@providers/file-session';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { DeviceDatabases } from '@device/databases';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';

import { AddonModAssignModule } from './assign.module';
import { AddonModAssignFeedbackModule } from './feedback/feedback.module';
import { AddonModAssignProvider } from './providers/assign';
import { AddonModAssignOfflineProvider } from './providers/assign-offline';
import { AddonModAssignSyncProvider } from './providers/assign-sync';
import type { AddonModAssignSubmissionStatus } from './providers/records';
import { AddonModAssignSubmissionDelegate } from './providers/submission-delegate';
import { AddonModAssignSubmissionEditor } from './providers/submission-editor';
import { AddonModAssignSubmissionModule } from './submission/submission.module';

/** How often the app is killed, or its connection cut. 200 times take two minutes. */
const rounds = Number(process.env['KILLS'] ?? 6);

const random = (below: number) => Math.floor(Math.random() * below);
const { COMPONENT } = AddonModAssignProvider;

describe('Submissions', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignSubmissionModule, AddonModAssignFeedbackModule);
    const sync = () => TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId);

    const findAssign = async () => {
        const { id, course } = await tests.getModule('A letter to the harbour master');

        return TestBed.inject(AddonModAssignProvider).getAssignment(course!, id);
    };

    /** Writes a text, and puts files in the place of those of the round before. */
    async function handIn(text: string, names: string[], isFinal: boolean): Promise<void> {
        const assign = await findAssign();
        const userId = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        const editor = TestBed.inject(AddonModAssignSubmissionEditor);
        const submission = await editor.load(assign, userId, false, tests.siteId);
        const files = TestBed.inject(CoreFileProvider);
        const entries = await Promise.all(names.map((name) => files.writeFile(`tmp/${name}`, `${text} ${name}`)));
        TestBed.inject(CoreFileSessionProvider).setFiles(COMPONENT, assign.id, entries);
        setOnline(false);
        await editor.save(assign, submission, { onlinetext_editor_text: text }, userId, tests.siteId);
        if (isFinal) {
            await TestBed.inject(AddonModAssignProvider).submitForGrading(
                assign.id,
                assign.course,
                true,
                submission.timemodified,
            );
        }
        setOnline(true);
    }

    /** Counts the steps in which the app stores something, and has it die in one of them: before it is stored, or after. */
    function countSteps(last = Infinity): { count: number; death: Promise<void> } {
        const databases = TestBed.inject(DeviceDatabases);
        const run = databases.run.bind(databases);
        const { promise: death, resolve: die } = Promise.withResolvers<void>();
        const steps = { count: 0, death };
        const never = new Promise<never>(() => undefined);
        const { fetch } = globalThis;
        // The site may take what it was sent, but nobody hears of it.
        vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
            const answer = await fetch(...request);

            return steps.count < last ? answer : never;
        });
        databases.run = async (name, statements) => {
            if (++steps.count < last) {
                return run(name, statements);
            }
            if (steps.count === last && random(2)) {
                await run(name, statements);
            }
            die();

            return never;
        };

        return steps;
    }

    async function readSite(assignid: number) {
        const answer = await tests.site.control.act('student', 'mod_assign_get_submission_status', { assignid });
        const { status, plugins = [] } = (answer as AddonModAssignSubmissionStatus).lastattempt!.submission!;
        const { getSubmissionPluginAttachments: getFiles } = TestBed.inject(AddonModAssignProvider);

        return {
            status,
            text: plugins.flatMap(({ editorfields = [] }) => editorfields.map(({ text }) => text)).join(''),
            files: plugins
                .flatMap(getFiles)
                .map(({ filename, filesize }) => `${filename} ${filesize}`)
                .sort(),
        };
    }

    it(
        'arrive as they were handed in, whenever the app is killed or the connection breaks',
        {
            timeout: 30_000 + rounds * 3000,
        },
        async () => {
            const { control } = tests.site;
            const { id, cmid } = await findAssign();
            control.changeModule(cmid, { settings: { reopen: 'manual', wordlimit: 0 } });
            const userId = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
            let steps = 0;

            for (let round = 0; round <= rounds; round++) {
                await TestBed.inject(AddonModAssignSubmissionDelegate).handlersInitPromise;
                const names = ['map.txt', 'lamps.txt', 'times.txt'].slice(0, random(4));
                const isFinal = random(2) === 0;
                const text = `<p>Round ${round}</p>`;
                await handIn(text, names, isFinal);

                let what = 'nothing';
                if (round === 0) {
                    const counted = countSteps();
                    await sync();
                    steps = counted.count;
                    vi.mocked(globalThis.fetch).mockRestore();
                } else if (round % 2) {
                    const last = 1 + random(steps);
                    what = `killed in step ${last} of ${steps}`;
                    const { death } = countSteps(last);
                    await Promise.race([death, sync().catch(() => undefined)]);
                    vi.mocked(globalThis.fetch).mockRestore();
                    await tests.restart();
                } else {
                    const functions = ['get_submission_status', 'save_submission', 'submit_for_grading'];
                    const [kind, on] = [
                        (['cut', 'truncated', 'error500', 'html'] as const)[random(4)],
                        ['/webservice/upload.php', ...functions.map((name) => `mod_assign_${name}`)][random(4)],
                    ];
                    what = `${kind} on ${on}`;
                    control.fail(kind, on, 1);
                    await sync().catch(() => undefined);
                    control.behave();
                }
                await sync().catch(() => undefined);

                const expected = {
                    status: isFinal ? 'submitted' : 'draft',
                    text,
                    files: names.map((name) => `${name} ${text.length + 1 + name.length}`).sort(),
                };
                expect(await readSite(id), `round ${round}, ${what}`).toEqual(expected);
                const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(COMPONENT, { activityId: id });
                expect([await TestBed.inject(AddonModAssignOfflineProvider).getAllSubmissions(), refused], what).toEqual([
                    [],
                    [],
                ]);
                if (isFinal) {
                    const jsonformdata = JSON.stringify('grade=1&addattempt=1');
                    await control.act('teacher', 'mod_assign_submit_grading_form', {
                        assignmentid: id,
                        userid: userId,
                        jsonformdata,
                    });
                }
            }
        },
    );
});
