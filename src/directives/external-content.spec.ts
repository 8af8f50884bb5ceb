import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSite } from '@providers/site';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreExternalContentDirective } from './external-content';
import { CoreExternalContentTreatment } from './external-content-treatment';

const FILES = 'https://site.example/webservice/pluginfile.php/1';

@Component({
    selector: 'core-test-host',
    template: `
        <img core-external-content alt="" [src]="src()" (onLoad)="loaded()" />
        <a core-external-content [href]="link()">File</a>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective],
})
class HostComponent {
    readonly src = signal(`${FILES}/old.png`);
    readonly link = signal('');
    readonly loaded = vi.fn();
}

describe('CoreExternalContentDirective', () => {
    const getSrc = vi.fn<(request: { url: string }, rule?: { isUnseen?: boolean }) => Promise<string>>();
    const getUrl = vi.fn<(request: { url: string }) => Promise<string>>();

    const hasChangedByUrl = vi.fn(async (_siteId: string, _url: string) => true);
    const filepool = {
        getSrc,
        getUrl,
        hasChangedByUrl,
        findCopy: async () => ({ url: 'file:///old.png' }),
    };

    beforeEach(() => {
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreFilepoolFiles, useValue: filepool },
                { provide: CoreFileProvider, useValue: { convertFileSrc: (url: string) => url } },
            ],
        });
        const site = { canDownloadFiles: () => true, getId: () => 'site1' } as unknown as CoreSite;
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getSite').mockResolvedValue(site);
    });

    it('leaves no key in a link, which people copy or open in another window', async () => {
        getSrc.mockResolvedValue('');
        getUrl.mockImplementation(async ({ url }) => `${url}?token=thesecret`);
        const fixture = TestBed.createComponent(HostComponent);
        fixture.componentInstance.link.set(`${FILES}/paper.pdf`);
        fixture.detectChanges();
        TestBed.tick();
        const link = (fixture.nativeElement as HTMLElement).querySelector('a')!;

        await vi.waitUntil(() => link.hasAttribute('href'));
        expect(getUrl).toHaveBeenCalled();
        expect(link.outerHTML).not.toContain('thesecret');
        expect(link.getAttribute('href')).toBe(`${FILES}/paper.pdf`);
    });

    it('shows the latest picture, whichever is found last, and keeps the key in its address out of the log', async () => {
        const old = Promise.withResolvers<string>();
        getSrc
            .mockReset()
            .mockImplementation(async ({ url }) => (url.endsWith('old.png') ? old.promise : `${url}?token=thesecret`));
        const log = vi.spyOn(console, 'debug').mockReturnValue();

        const fixture = TestBed.createComponent(HostComponent);
        fixture.detectChanges();
        TestBed.tick();
        await vi.waitUntil(() => getSrc.mock.calls.length === 1);
        fixture.componentInstance.src.set(`${FILES}/new.png`);
        fixture.detectChanges();
        TestBed.tick();
        const image = (fixture.nativeElement as HTMLElement).querySelector('img')!;
        const shown = `${FILES}/new.png?token=thesecret#brelvomobile-embedded`;
        await vi.waitUntil(() => image.getAttribute('src') === shown);

        old.resolve(`${FILES}/old.png?token=thesecret`);
        await new Promise((resolve) => setTimeout(resolve));
        expect(image.getAttribute('src')).toBe(shown);

        image.dispatchEvent(new Event('load'));
        expect(fixture.componentInstance.loaded).toHaveBeenCalledTimes(1);

        const logged = log.mock.calls.flat().join('\n');
        expect(logged).toContain('Using URL');
        expect(logged).not.toContain('thesecret');
    });

    it.each([
        ['before it is seen where data are free', true, [false]],
        ['once it was seen where they cost', false, [true, false]],
    ])('has a picture kept %s', async (_when, isFree, expected) => {
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isDataFree').mockReturnValue(isFree);
        getSrc.mockReset().mockImplementation(async ({ url }) => `${url}?token=t`);
        const fixtures = [1, 2].map(() => TestBed.createComponent(HostComponent));
        fixtures.forEach((fixture) => fixture.detectChanges());
        TestBed.tick();
        const [gone, shown] = fixtures.map((fixture) => (fixture.nativeElement as HTMLElement).querySelector('img')!);
        await vi.waitUntil(() => gone.src && shown.src);
        // The one that was looked up first may never come into sight.
        fixtures[0].destroy();
        shown.dispatchEvent(new Event('error'));
        shown.dispatchEvent(new Event('load'));
        await vi.waitUntil(() => getSrc.mock.calls.length === expected.length);
        expect(getSrc.mock.calls.map(([, rule]) => rule?.isUnseen)).toEqual(expected);
    });

    it('shows anew what may have changed unnoticed, for whoever pulls the page down, or else what there was', async () => {
        const local = 'file:///old.png';
        const online = `${FILES}/old.png?token=thesecret`;
        getSrc.mockReset().mockResolvedValueOnce(local).mockResolvedValue(online);
        const fixture = TestBed.createComponent(HostComponent);
        fixture.detectChanges();
        TestBed.tick();
        const page = fixture.nativeElement as HTMLElement;
        const image = page.querySelector('img')!;
        await vi.waitUntil(() => image.getAttribute('src') === local);

        hasChangedByUrl.mockResolvedValueOnce(false);
        await TestBed.inject(CoreExternalContentTreatment).renew(page);
        expect(image.getAttribute('src')).toBe(local);
        await TestBed.inject(CoreExternalContentTreatment).renew(page);
        expect(hasChangedByUrl.mock.lastCall?.[1]).toBe(`${FILES}/old.png`);
        expect(image.getAttribute('src')).toContain(online);
        image.dispatchEvent(new Event('error'));
        await vi.waitUntil(() => image.getAttribute('src') === local);
    });
});
