import { TestBed } from '@angular/core/testing';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonModLabelProvider } from './providers/label';
import { AddonModLabelModuleHandler } from './providers/module-handler';
import { AddonModLabelPrefetchHandler } from './providers/prefetch-handler';

const COURSE = 2;

describe('Labels', () => {
    let demo: RunningDemoSite;
    let module: CoreCourseModuleData;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        await logIn(demo.url);
        const sections = await TestBed.inject(CoreCourseProvider).getSections(COURSE);
        module = sections.flatMap(({ modules }) => modules).find(({ modname }) => modname === 'label')!;
    });

    afterEach(() => vi.restoreAllMocks());

    it('stand in their course as the text that they are', () => {
        const text = module.description;
        expect(text).toContain('Before you go out');
        expect(TestBed.inject(AddonModLabelModuleHandler).getData(module)).toEqual({
            icon: '',
            title: text,
            a11yTitle: '',
            class: 'addon-mod-label-handler',
        });
        expect(module.description).toBe('');
    });

    it('are downloaded with the files of their text', async () => {
        const labels = TestBed.inject(AddonModLabelProvider);
        const handler = TestBed.inject(AddonModLabelPrefetchHandler);
        const label = await labels.getLabel(COURSE, String(module.id) as never);
        expect(label).toMatchObject({ coursemodule: module.id, id: module.instance });
        await expect(labels.getLabelById(COURSE, 0)).rejects.toMatchObject({ message: '' });

        const picture = `${demo.url}/webservice/pluginfile.php/1/mod_label/intro/a.png`;
        const getLabel = vi.spyOn(labels, 'getLabel');
        getLabel.mockResolvedValue({ ...label, introfiles: undefined, intro: `<img src="${picture}">` });
        expect(await handler.getFiles(module, COURSE)).toEqual([{ fileurl: picture }]);
        getLabel.mockResolvedValue({ ...label, introfiles: [], intro: `<img src="${picture}">` });
        expect(await handler.getFiles(module, COURSE)).toEqual([]);

        // Old sites know nothing more of a label than its course.
        demo.control.beOlder('3.2', '2016120500', ['mod_label_get_labels_by_courses']);
        vi.spyOn(labels, 'isGetLabelAvailable').mockResolvedValue(false);
        module.description = `<img src="${picture}">`;
        expect(await handler.getFiles(module, COURSE)).toEqual([{ fileurl: picture }]);
        // The course page shows the text elsewhere, and downloads the same record.
        module.handlerData = TestBed.inject(AddonModLabelModuleHandler).getData(module);
        expect(await handler.getFiles(module, COURSE)).toEqual([{ fileurl: picture }]);
    });
});
