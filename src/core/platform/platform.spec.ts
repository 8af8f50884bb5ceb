import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular/platform';
import { firstValueFrom, ReplaySubject, Subject, toArray } from 'rxjs';

import { DeviceAppWindow } from '@device/app-window';
import { DeviceBadge } from '@device/badge';
import { DeviceClipboard } from '@device/clipboard';
import { DeviceFileOpener } from '@device/file-opener';
import { DeviceInformation } from '@device/information';
import { DeviceNetwork } from '@device/network';
import { DevicePush } from '@device/push';
import { CoreDbProvider } from '@providers/db';
import { CoreFileProvider } from '@providers/file';
import { CoreInitDelegate } from '@providers/init';
import { provideTesting } from '@testing/providers';

import { DeviceSQLiteDB } from '@classes/device-sqlitedb';
import { CorePlatformModule } from './platform.module';
import { CorePlatformHelperProvider } from './providers/platform-helper';

describe('CorePlatformModule', () => {
    const appWindow = { launched: new ReplaySubject<string>(), focused: new Subject<void>(), left: new Subject<void>() };

    const start = (shell: string) => {
        TestBed.configureTestingModule({
            imports: [CorePlatformModule],
            providers: [
                provideTesting(),
                { provide: DeviceAppWindow, useValue: appWindow },
                { provide: DeviceInformation, useValue: { shell, system: 'other' } },
            ],
        });

        return TestBed.inject(CoreInitDelegate);
    };

    afterEach(() => delete window.handleOpenURL);

    it('hands over an address that came before anybody could take it', async () => {
        @Component({ template: '' })
        class Root {
            constructor() {
                window.handleOpenURL = (url) => void urls.push(url);
            }
        }
        const urls: string[] = [];
        appWindow.launched.next('quenlarkapp://early');
        start('desktop');

        TestBed.createComponent(Root);
        await vi.waitFor(() => expect(urls).toEqual(['quenlarkapp://early']));
        appWindow.launched.next('quenlarkapp://late');
        expect(urls).toEqual(['quenlarkapp://early', 'quenlarkapp://late']);
    });

    it('tells that the app came back, once each time', () => {
        start('desktop');
        let resumes = 0;
        TestBed.inject(Platform).resume.subscribe(() => resumes++);
        appWindow.focused.next();
        appWindow.focused.next();
        expect(resumes).toBe(2);
    });

    it('waits for all emulations before anything else, and only off the phone', async () => {
        const order: string[] = [];
        const init = start('browser');
        const helper = TestBed.inject(CorePlatformHelperProvider);
        helper.registerLoad(() => Promise.reject(new Error('No camera')));
        helper.registerLoad(async () => {
            await new Promise((resolve) => setTimeout(resolve, 5));
            order.push('emulation');
        });
        init.registerProcess({ name: 'Other', priority: 1000, load: () => order.push('other') });
        init.executeInitProcesses();
        await init.ready();
        expect(order).toEqual(['emulation', 'other']);
        await expect(helper.load()).rejects.toThrow('No camera');

        TestBed.resetTestingModule();
        const register = vi.spyOn(CoreInitDelegate.prototype, 'registerProcess');
        start('phone');
        expect(register).not.toHaveBeenCalled();
    });
});

describe('Device services of a browser', () => {
    beforeEach(() => void TestBed.configureTestingModule({ providers: provideTesting() }));

    it('keeps one database for each name, open whatever is closed, until it is deleted', async () => {
        const databases = TestBed.inject(CoreDbProvider);
        const db = databases.getDB('account');
        expect(db).toBeInstanceOf(DeviceSQLiteDB);
        expect(databases.getDB('account')).toBe(db);

        await db.execute('CREATE TABLE notes (text)');
        await db.close();
        await db.insertRecord('notes', { text: 'kept' });
        await expect(databases.getDB('account', true).getAllRecords('notes')).resolves.toEqual([{ text: 'kept' }]);

        await databases.deleteDB('account');
        await expect(databases.getDB('account').tableExists('notes')).rejects.toThrow();
        await databases.deleteDB('never opened');
    });

    it('writes what failed, but never the values', async () => {
        const written = vi.spyOn(console, 'error').mockReturnValue();
        const db = TestBed.inject(CoreDbProvider).getDB('account');
        await db.execute('CREATE TABLE tokens (token UNIQUE)');
        const insert = ['INSERT INTO tokens (token) VALUES (?)', ['secret']] as const;

        await expect(db.executeBatch([insert, insert])).rejects.toThrow('UNIQUE');
        await expect(db.execute('SELECT * FROM missing WHERE token = ?', ['secret'])).rejects.toThrow('missing');
        expect(written.mock.calls.map(([sql]) => sql)).toEqual([insert[0], 'SELECT * FROM missing WHERE token = ?']);
        expect(written.mock.calls.map((values) => values.map(String).join())).not.toContain('secret');
    });

    it('says what only a phone has', async () => {
        const badge = TestBed.inject(DeviceBadge);
        await expect(badge.set(3)).rejects.toBe('set is not supported in browser');
        await expect(badge.clear()).rejects.toBe('clear is only supported in mobile devices');

        const push = TestBed.inject(DevicePush);
        await expect(push.hasPermission()).rejects.toBe('hasPermission is only supported in mobile devices');
        await expect(firstValueFrom(push.init({}).on('registration').pipe(toArray()))).resolves.toEqual([]);
    });

    it('passes on when the connection comes and goes', () => {
        const network = TestBed.inject(DeviceNetwork);
        const early = network.onchange();
        const seen: string[] = [];
        early.subscribe((event) => seen.push((event as Event).type));
        window.dispatchEvent(new Event('offline'));
        const late = network.onConnect();
        late.subscribe(() => seen.push('late'));
        window.dispatchEvent(new Event('online'));
        expect(seen).toEqual(['offline', 'online', 'late']);
    });

    it('shows a stored file in a window that cannot reach back, and tells when the browser opens none', async () => {
        const entry = await TestBed.inject(CoreFileProvider).writeFile('sites/1/100% a b.txt', 'x');
        const page = { opener: window } as Window;
        const open = vi.spyOn(window, 'open').mockReturnValueOnce(page).mockReturnValue(null);
        const opener = TestBed.inject(DeviceFileOpener);

        await expect(opener.open(decodeURIComponent(entry.toURL()))).resolves.toBe(true);
        expect(open).toHaveBeenCalledWith(entry.toURL(), '_blank');
        expect(page.opener).toBeNull();
        await expect(opener.open(entry.toURL())).resolves.toBe(false);
        await expect(opener.open('https://school.example/a.txt')).rejects.toThrow();
    });

    it('copies through an area that is empty again afterwards', async () => {
        const clipboard = TestBed.inject(DeviceClipboard);
        const area = document.querySelector<HTMLTextAreaElement>('.core-browser-copy-area')!;
        const copied: string[] = [];
        document.execCommand = () => !!copied.push(area.value);
        await clipboard.copy('text');
        expect([copied, area.value]).toEqual([['text'], '']);

        document.execCommand = () => false;
        await expect(clipboard.copy('text')).rejects.toBeUndefined();
        expect(area.value).toBe('');
    });
});
