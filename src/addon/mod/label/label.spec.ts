import { TestBed } from '@angular/core/testing';

import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { useActivities } from '@testing/activities';

import { AddonModLabelModule } from './label.module';
import { AddonModLabelProvider } from './providers/label';
import { AddonModLabelPrefetchHandler } from './providers/label-download';

const COURSE = 11;

describe('Labels', () => {
    const tests = useActivities(AddonModLabelModule);
    const getRow = (module: CoreCourseModuleData) =>
        TestBed.inject(CoreCourseModuleDelegate).getModuleDataFor('label', module, COURSE);

    it('stand in their course as the text that they are', async () => {
        const module = await tests.getModule('A label');
        const text = module.description;
        expect(text).toContain('like this');
        module.handlerData = getRow(module);
        // And so they do when the course is shown again.
        for (const row of [module.handlerData, getRow(module)]) {
            expect(row).toMatchObject({ icon: '', title: text, a11yTitle: '', showDownloadButton: false });
            expect(row.action).toBeUndefined();
            expect(module.description).toBe('');
        }
    });

    it('are downloaded with the files of their text', async () => {
        const { records } = TestBed.inject(AddonModLabelProvider);
        const handler = TestBed.inject(AddonModLabelPrefetchHandler);
        const module = await tests.getModule('A label');
        const label = await TestBed.inject(AddonModLabelProvider).getLabel(COURSE, String(module.id) as never);
        expect(label).toMatchObject({ coursemodule: module.id, id: module.instance });

        const picture = `${tests.site.url}/webservice/pluginfile.php/1/mod_label/intro/a.png`;
        const intro = `<img src="${picture}">`;
        const get = vi.spyOn(records, 'get');
        get.mockResolvedValue({ ...label, introfiles: undefined, intro });
        expect(await handler.getFiles(module, COURSE)).toEqual([{ fileurl: picture }]);
        // Copied from another activity, the text shows a picture that is none of its own files.
        get.mockResolvedValue({ ...label, introfiles: [], intro });
        expect(await handler.getFiles(module, COURSE)).toMatchObject([{ fileurl: picture }]);

        // The words can be read without a picture that its host gives to no app.
        get.mockResolvedValue({ ...label, introfiles: [], intro: '<img src="http://localhost:1/pluginfile.php/1/a/b/c.png">' });
        await handler.prefetch(module, COURSE);
        expect(await TestBed.inject(CoreFilepoolPackages).getPackageStatus(tests.siteId, 'bvaModLabel', module.id)).toBe(
            'downloaded',
        );

        // Old sites know nothing more of a label than its course.
        get.mockRejectedValue(new Error());
        module.description = intro;
        expect(await handler.getFiles(module, COURSE)).toEqual([{ fileurl: picture }]);
        // The course page shows the text elsewhere, and downloads the same record.
        module.handlerData = getRow(module);
        expect(await handler.getFiles(module, COURSE)).toEqual([{ fileurl: picture }]);
    });
});
