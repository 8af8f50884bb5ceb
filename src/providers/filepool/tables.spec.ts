import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';

import { FILES_TABLE, filepoolSchema } from './tables';

describe('Files that are stored already', () => {
    const tests = useActivities();

    it('stay, but for those that have taken the place of others', async () => {
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(tests.siteId);
        const area = 'https://school.example/webservice/pluginfile.php/12/assignsubmission_file/submission_files/7';
        const files = {
            own: `${area}/essay.txt?forcedownload=1`,
            question: `${area}/Who%20am%20I%3F.txt`,
            elsewhere: 'https://other.example/a.png?token=5&size=2/3',
            taken: `${area}/essay.txt%3Ftoken=/../../8/essay.txt`,
            hidden: `${area}/essay.txt%3F%6fffline=/../../8/essay.txt`,
            hosted: `http://${encodeURIComponent(`${area.slice('https://'.length)}/essay.txt?token=`)}@thief.example/essay.txt`,
        };
        for (const [fileId, url] of Object.entries(files)) {
            await db.insertRecord(FILES_TABLE, { fileId, url, path: fileId, stale: 0, downloadTime: 1, isexternalfile: 0 });
        }

        await filepoolSchema.migrate!(db, 2, tests.siteId);
        const kept = await db.getAllRecords<{ fileId: string }>(FILES_TABLE);
        expect(kept.map(({ fileId }) => fileId).sort()).toEqual(['elsewhere', 'own', 'question']);
    });
});
