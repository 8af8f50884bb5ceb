import { getLicensesUrl, readLicenses } from './licenses';

describe('the list of licenses', () => {
    it('knows packages by their keys, and where their licenses are shown', () => {
        const list = readLicenses(
            JSON.stringify({
                '@scope/tide@1.2.3': { repository: 'git://github.com/shore/tide', licenseFile: 'LICENSE' },
                'moon@2.0.0': { repository: 'https://github.com/sky/moon' },
                'sun@3.0.0': { repository: 'https://code.example/sun', licenseFile: 'LICENSE' },
            }),
        );
        const repository = 'https://github.com/shore/tide';
        expect(list[0]).toMatchObject({ name: '@scope/tide', version: '1.2.3', repository });
        expect(list.map(({ licenseUrl }) => licenseUrl)).toEqual([`${repository}/blob/1.2.3/LICENSE`, undefined, undefined]);
    });

    it.each([
        ['3.9.4', 'lists/v3.9.4/licenses.json'],
        ['3.9.5-dev', 'lists/integration/licenses.json'],
    ])('of version %s lies at %s', (version, address) => expect(getLicensesUrl(version, 'lists/')).toBe(address));
});
