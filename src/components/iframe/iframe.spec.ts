import { TestBed } from '@angular/core/testing';

import { CoreFileProvider } from '@providers/file';
import { CorePackagePlayer } from '@providers/package-player/package-player';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { endFrame } from '@singletons/frame-floods';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreIframeComponent } from './iframe';

const LOCAL = new URL('/stored/a/leaflet.pdf', document.baseURI).href;

describe('CoreIframeComponent', () => {
    const create = async (inputs: Record<string, unknown>) => {
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: CoreFileProvider, useValue: { convertFileSrc: (url: string) => url } }],
        });
        useTexts();
        const fixture = TestBed.createComponent(CoreIframeComponent);
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.detectChanges();
        await new Promise((resolve) => setTimeout(resolve));
        fixture.detectChanges();

        return { fixture, frame: (fixture.nativeElement as HTMLElement).querySelector('iframe') };
    };

    it.each([
        ['a film', 'https://www.youtube.com/watch?v=abcdefghijk&t=1m30s', /youtube.*\/embed\/abcdefghijk.*start=90/],
        ['a stored document', LOCAL, LOCAL],
        ['the app itself', '/index.html', undefined],
        ['a script', 'javascript:attack()', undefined],
        ['a page made of its address', 'data:text/html,x', undefined],
        ['nothing', '', undefined],
    ])('shows %s as far as it is safe', async (_name, src, shown) => {
        const { frame } = await create({ src });

        if (shown) {
            expect(frame?.src).toMatch(shown);
        } else {
            expect(frame).toBeNull();
        }
    });

    it('keeps pages of the web from replacing the app, and lets stored documents be shown', async () => {
        const { fixture, frame } = await create({ src: 'https://other.example/' });
        expect(frame?.getAttribute('sandbox')).toMatch(/allow-scripts/);
        expect(frame?.getAttribute('sandbox')).not.toMatch(/allow-top-navigation/);

        fixture.componentRef.setInput('src', LOCAL);
        fixture.detectChanges();
        await vi.waitFor(() => {
            fixture.detectChanges();
            expect(frame?.src).toBe(LOCAL);
        });
        expect(frame?.hasAttribute('sandbox')).toBe(false);
    });

    it('ends a package that was still being started when the user left', async () => {
        const started = Promise.withResolvers<{ dispose(): void }>();
        const player = { isPlayable: (url: string) => !!url, play: () => started.promise };
        TestBed.overrideProvider(CorePackagePlayer, { useValue: player });
        const { fixture } = await create({ src: LOCAL });
        fixture.destroy();
        const dispose = vi.fn();
        started.resolve({ dispose });

        await vi.waitFor(() => expect(dispose).toHaveBeenCalledOnce());
    });

    it('says in its place why a package does not play, and tries again', async () => {
        const play = vi.fn<CorePackagePlayer['play']>(async () => ({ dispose: vi.fn() }) as never);
        TestBed.overrideProvider(CorePackagePlayer, { useValue: { isPlayable: (url: string) => !!url, play } });
        const { fixture } = await create({ src: LOCAL });
        const element = fixture.nativeElement as HTMLElement;
        play.mock.lastCall![2]!.onError!('SecurityError', 'blocked');
        fixture.detectChanges();
        expect(element.textContent).toContain('cookies');
        expect(element.querySelector('iframe, .core-loading-spinner')).toBeNull();

        element.querySelector<HTMLElement>('core-load-error ion-button')!.click();
        await vi.waitFor(() => expect(element.querySelector('iframe')).not.toBeNull());
        play.mock.lastCall![2]!.onLoad!();
        fixture.detectChanges();
        expect(element.querySelector('core-load-error, .core-loading-spinner')).toBeNull();
    });

    it('opens a page again that was ended because it flooded the app', async () => {
        const { fixture, frame } = await create({ src: 'https://other.example/' });
        endFrame(frame!);
        fixture.detectChanges();
        const element = fixture.nativeElement as HTMLElement;
        element.querySelector<HTMLElement>('.core-iframe-again')!.click();
        fixture.detectChanges();
        expect(element.querySelector('iframe')?.src).toBe('https://other.example/');
        expect(element.querySelector('.core-iframe-again')).toBeNull();
    });

    it('covers a page of the web until it has loaded, or long enough', async () => {
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
        const { fixture, frame } = await create({ src: 'https://other.example/', iframeHeight: 200, allowFullscreen: 'true' });
        const loaded = vi.fn();
        fixture.componentInstance.loaded.subscribe(loaded);
        const isCovered = () => {
            fixture.detectChanges();

            return !!(fixture.nativeElement as HTMLElement).querySelector('.core-loading-spinner');
        };
        expect(frame?.parentElement?.style.height).toBe('200px');
        expect(frame?.parentElement?.style.width).toBe('100%');
        expect(frame?.getAttribute('allowfullscreen')).toBe('allowfullscreen');
        expect(isCovered()).toBe(true);
        const getReason = () => (fixture.nativeElement as HTMLElement).querySelector('.core-iframe-unanswered')?.textContent;
        expect(getReason()).toBeUndefined();

        const site = { isSilent: () => true } as unknown as CoreSite;
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site);
        await vi.advanceTimersByTimeAsync(CoreIframeComponent.UNEXPLAINED_TIME);
        expect(isCovered()).toBe(true);
        expect(getReason()).toContain('does not answer');

        await vi.advanceTimersByTimeAsync(CoreIframeComponent.IFRAME_TIMEOUT);
        expect(isCovered()).toBe(false);
        frame?.dispatchEvent(new Event('load'));
        fixture.detectChanges();
        expect(getReason()).toBeUndefined();
        expect(loaded).toHaveBeenCalledExactlyOnceWith(frame);
        vi.useRealTimers();
    });
});
