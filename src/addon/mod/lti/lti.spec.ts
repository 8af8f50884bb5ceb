import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular/platform';

import { useActivities } from '@testing/activities';
import { TestOverlays } from '@testing/overlays';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { DeviceInformation } from '@device/information';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreApp } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { Subject } from 'rxjs';

import { AddonModLtiIndexComponent } from './components/index/index';
import { AddonModLtiModule } from './lti.module';
import { AddonModLtiLauncher } from './providers/launcher';
import { AddonModLtiHelperProvider } from './providers/lti-helper';
import { AddonModLtiRow } from './providers/lti-row';

describe('Tools from elsewhere', () => {
    const tests = useActivities(AddonModLtiModule);
    const stopBrowser = () => vi.spyOn(TestBed.inject(DeviceInAppBrowser), 'postInSystem').mockReturnValue(true);

    it('are launched once for each tap, with what the site says then; that counts as a view, the screen alone does not', async () => {
        const post = stopBrowser();
        const completion = vi.spyOn(TestBed.inject(CoreCourseProvider), 'checkModuleCompletion');
        const { module, element } = await tests.open<AddonModLtiIndexComponent>('A tool from elsewhere');
        await vi.waitFor(() => expect(element.textContent).toContain('A tide table of the harbour office'));
        expect(completion).not.toHaveBeenCalled();

        const helper = TestBed.inject(AddonModLtiHelperProvider);
        await Promise.all([helper.getDataAndLaunch(11, module), helper.getDataAndLaunch(11, module)]);
        expect(post).toHaveBeenCalledTimes(1);
        const [url, fields] = post.mock.calls[0];
        expect(url).toBe(`${tests.site.url}/tide-table/launch.php`);
        const names = fields.map(({ name }) => name);
        expect(names).toContain('oauth_signature');
        expect(names).not.toContain('ext_submit');
        await vi.waitFor(() => expect(completion).toHaveBeenCalledTimes(1));

        // What was done in the tool only the site knows.
        const { resume } = TestBed.inject(Platform);
        resume.next();
        resume.next();
        expect(completion.mock.calls).toEqual(Array(2).fill([11, module.completiondata, tests.siteId]));
    });

    it('stay closed when the site does not answer: what they were told before is of no use', async () => {
        const post = stopBrowser();
        const module = await tests.getModule('A tool from elsewhere');
        const helper = TestBed.inject(AddonModLtiHelperProvider);
        await helper.getDataAndLaunch(11, module);
        tests.site.control.fail('error500', 'mod_lti_get_tool_launch_data');
        void helper.getDataAndLaunch(11, module);
        await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
        tests.site.control.behave();
        expect(post).toHaveBeenCalledTimes(1);

        const launcher = TestBed.inject(AddonModLtiLauncher);
        await expect(launcher.launch('file:///etc/passwd', [])).rejects.toContain('not valid');
    });

    it('stand in lists with their own icon, which stays without a connection', async () => {
        const module = await tests.getModule('A tool from elsewhere');
        const icon = `${tests.site.url}/theme/image.php/u/f1.svg`;
        tests.site.control.changeModule(module.id, { settings: { secureicon: icon } });
        const fill = () => {
            const row = { icon: 'usual', title: '' };
            TestBed.inject(AddonModLtiRow).fill(row, module, 11);

            return row;
        };
        const row = fill();
        await vi.waitFor(() => expect(row.icon).not.toBe('usual'));
        CoreApp.instance.forceOffline = true;
        const later = fill();
        await vi.waitFor(() => expect(later.icon).toBe(row.icon));
        expect(row.icon).not.toBe(icon);
    });

    it('open on phones from a page that is gone as soon as it was read', async () => {
        Object.defineProperty(TestBed.inject(DeviceInformation), 'shell', { value: 'phone' });
        const files = TestBed.inject(CoreFileProvider);
        const loads = new Subject<never>();
        const window = { on: () => loads, show: () => true, close: () => undefined };
        const open = vi.spyOn(TestBed.inject(DeviceInAppBrowser), 'open').mockReturnValue(window);

        const params = [
            { name: 'name', value: `"<Jö>" & 'co'` },
            { name: 'count', value: 5 },
            { name: 'none' },
            { name: 'ext_submit', value: 'Go' },
        ];
        await TestBed.inject(AddonModLtiLauncher).launch('https://tool.example/?a=1&b=2', params);
        const page = String(await files.readFile(AddonModLtiLauncher.LAUNCHER_FILE_NAME));
        expect(open.mock.calls[0][0]).toContain(AddonModLtiLauncher.LAUNCHER_FILE_NAME);
        const form = new DOMParser().parseFromString(page, 'text/html').querySelector('form')!;
        expect(form.getAttribute('action')).toBe('https://tool.example/?a=1&b=2');
        expect([...new FormData(form)]).toEqual([
            ['name', `"<Jö>" & 'co'`],
            ['count', '5'],
            ['none', ''],
        ]);

        loads.next(undefined as never);
        await vi.waitFor(() => expect(files.getFile(AddonModLtiLauncher.LAUNCHER_FILE_NAME)).rejects.toBeDefined());
    });
});
