import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreFileSessionFile, CoreFileSessionProvider } from './file-session';
import { CoreFileSessionProviderForScripts } from './file-session-for-scripts';

describe('CoreFileSessionProvider', () => {
    it('shares the lists of files of each form', () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const session = TestBed.inject(CoreFileSessionProvider);
        const [a, b]: CoreFileSessionFile[] = [{ filename: 'a' }, { filename: 'b' }];

        session.getFiles('assign', 1, 'site').push(a);
        expect(session.getFiles('assign', 1, 'site')).toEqual([]);

        const list = [a];
        session.setFiles('assign', 1, list, 'site');
        list.push(b);
        TestBed.inject(CoreFileSessionProviderForScripts).removeFile('assign', 1, { ...a }, 'site');
        session.removeFileByIndex('assign', 1, -1, 'site');
        session.removeFileByIndex('assign', 1, 2, 'site');
        expect(session.getFiles('assign', '1', 'site')).toEqual([a, b]);
        expect(session.getFiles('assign', 1, 'other')).toEqual([]);

        TestBed.inject(CoreFileSessionProviderForScripts).removeFile('assign', 1, a, 'site');
        session.clearFiles('assign', 1, 'site');
        expect(session.getFiles('assign', 1, 'site')).toEqual([]);
        expect(list).toEqual([b]);
    });
});
