import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { AddonModDataModule } from '../data.module';
import { readSubfields, writeSubfields } from '../providers/data-offline';
import { AddonModDataFieldsDelegate } from '../providers/fields-delegate';
import type { AddonModDataEntryContent, AddonModDataField } from '../providers/records';

const OPTIONS = 'Spring\r\nSummer\r\nAutumn\n';

describe('Fields of databases', () => {
    let delegate: AddonModDataFieldsDelegate;

    beforeEach(() => {
        TestBed.configureTestingModule({ imports: [AddonModDataModule], providers: [provideTesting()] });
        useTexts();
        delegate = TestBed.inject(AddonModDataFieldsDelegate);
    });

    const create = (type: string, more: Partial<AddonModDataField> = {}) => {
        const field: AddonModDataField = { id: 7, dataid: 1, name: 'F', type, required: true, ...more };

        return { field, handler: delegate.getFieldHandler(field) };
    };
    const content = (main: string, second?: string): AddonModDataEntryContent => ({
        fieldid: 7,
        content: main,
        content1: second,
    });

    it.each([
        ['text', content('<b> 0'), '<b> 0'],
        ['number', content('0'), '0'],
        ['number', content('-2.50'), '-2.50', '-2.5'],
        ['url', content('https://example.org/'), 'https://example.org/'],
        ['menu', content('Summer'), 'Summer'],
        ['menu', content('Gone'), 'Gone'],
        ['radiobutton', content(''), ''],
        ['checkbox', content('Autumn##Spring'), 'Autumn Spring'],
        ['multimenu', content('Gone##Summer'), 'Gone Summer', 'Summer'],
        ['textarea', content('<p>a</p>', '1'), 'a'],
        ['date', content('0'), '1 January 1970'],
        ['date', content('1741478400'), '9 March 2025'],
        ['latlong', content('0', '0'), '0.0000°N 0.0000°E'],
        ['latlong', content('-33.86882', '151.20929'), '33.8688°S 151.2093°E'],
        ['unknown', content('x'), '', 'x'],
    ])(
        '%s: %o shows, and survives a form, the way to the site and back',
        (type, original, text, after = undefined as string | undefined) => {
            const { field, handler } = create(type, { param1: OPTIONS });
            expect(handler.getText(field, original)).toBe(text);
            const sent = writeSubfields(7, handler.getFieldEditData(field, handler.getFormValues(field, original), original));
            const values = readSubfields(JSON.parse(JSON.stringify(sent)), 7);
            const stored = values ? handler.overrideData(original, values, []) : original;
            expect(stored.content).toBe(after && type !== 'date' ? after : original.content);
        },
    );

    it.each([
        ['text', { f_7: '' }, true],
        ['number', { f_7: 0 }, false],
        ['number', { f_7: null }, true],
        ['url', { f_7: '  ' }, true],
        ['textarea', { f_7: '<p><br></p>' }, true],
        ['checkbox', { f_7: [] }, true],
        ['date', { f_7: '' }, true],
        ['latlong', { f_7_0: '0', f_7_1: '0' }, false],
        ['latlong', { f_7_0: '54,5', f_7_1: '' }, true],
        ['picture', { f_7_alttext: 'A crab' }, true],
        ['unknown', {}, false],
    ])('%s: %o lacks a value: %s', (type, form, isMissing) => {
        const { field, handler } = create(type);
        const values = readSubfields(writeSubfields(7, handler.getFieldEditData(field, form)), 7) ?? {};
        expect(!!handler.getFieldsNotifications(field, values)).toBe(isMissing);
    });

    it('look for what was filled in, and remember it', () => {
        const { field, handler } = create('date');
        const form = { f_7: '2025-03-09', f_7_z: true };
        const criteria = handler.getFieldSearchData(field, form);
        expect(criteria).toEqual({ f_7_z: 1, f_7_y: 2025, f_7_m: 3, f_7_d: 9 });
        expect(handler.getSearchFormValues(field, criteria)).toEqual(form);
        expect(handler.getFieldSearchData(field, { ...form, f_7_z: false })).toEqual({});

        const choice = create('checkbox');
        expect(choice.handler.getFieldSearchData(choice.field, { f_7: [], f_7_allreq: true })).toEqual({});
    });

    it.each<[string, string?]>([
        ['https://a.org', 'https://a.org'],
        ['www.a.org/x?y=1', 'https://www.a.org/x?y=1'],
        ['javascript:alert(1)'],
        [' javascript:alert(1)'],
        ['javascript:alert.at/x'],
        ['data:text/html,x'],
        ['a text. More'],
        ['3.50'],
    ])('make a link of an address only: %s', (typed, address?) => {
        const { field, handler } = create('url', { param1: '1' });
        expect(handler.needsComponent(field, content(typed))).toBe(!!address);
        expect(handler.getAttribute(field, content(typed))).toBe(address ?? typed);
    });

    it('keep the pictures of a text', () => {
        const { field, handler } = create('textarea');
        const fileurl = 'https://site/webservice/pluginfile.php/1/mod_data/content/3/sea/a%20b.png';
        const files = [{ filename: 'a b.png', filepath: '/sea/', fileurl }];
        const original = { ...content('<p><img src="@@PLUGINFILE@@/sea/a%20b.png"></p>', '1'), files };
        const form = handler.getFormValues(field, original);
        expect(form['f_7']).toContain('https://site/');
        expect(handler.getFieldEditData(field, form, original)).toMatchObject({
            '': original.content,
            itemid: { online: files },
        });
    });
});
