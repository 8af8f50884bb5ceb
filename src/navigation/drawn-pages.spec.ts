import {
    ApplicationRef,
    ChangeDetectionStrategy,
    Component,
    createComponent,
    EnvironmentInjector,
    ErrorHandler,
    Injector,
    signal,
} from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreErrorHandler } from './drawn-pages';
import { CorePageHost } from './page-host';

/** What a site says, which both pages show. */
const file = signal<{ name: unknown }>({ name: 'tides.pdf' });

@Component({ selector: 'core-test-file-page', template: '{{ shortName }}', changeDetection: ChangeDetectionStrategy.OnPush })
class FilePage {
    get shortName(): string {
        return (file().name as string).replace('.pdf', '');
    }
}

@Component({ selector: 'core-test-other-page', template: '{{ name }}', changeDetection: ChangeDetectionStrategy.OnPush })
class OtherPage {
    get name(): string {
        return String(file().name);
    }
}

describe('A page that cannot be drawn', () => {
    const attach = async () => {
        const host = new CorePageHost(TestBed.inject(EnvironmentInjector));
        const attached = [FilePage, OtherPage].map((page) => host.attach(document.body, page, {}, TestBed.inject(Injector)));
        const pages = await Promise.all(attached);

        return { host, texts: () => pages.map(({ textContent }) => textContent) };
    };

    beforeEach(() => {
        vi.spyOn(console, 'error').mockReturnValue();
        file.set({ name: 'tides.pdf' });
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: ErrorHandler, useExisting: CoreErrorHandler }],
            rethrowApplicationErrors: false,
        });
    });

    it.each([
        ['from the start', true],
        ['after it was shown', false],
    ])('%s harms no other, and is said to be broken', async (_when, isEarly) => {
        if (isEarly) {
            file.set({ name: 17 });
        }
        const { host, texts } = await attach();
        const app = TestBed.inject(ApplicationRef);
        const draw = () => {
            try {
                app.tick();
            } catch (error) {
                TestBed.inject(ErrorHandler).handleError(error);
            }
        };
        file.set({ name: 17 });
        draw();
        expect(texts()[1]).toBe('17');
        await vi.waitFor(() => expect(TestBed.inject(TestOverlays).alerts).toHaveLength(1), { timeout: 5000 });
        file.set({ name: 18 });
        draw();
        expect(texts()[1]).toBe('18');
        host.destroy();
    });

    it('keeps nothing else from being drawn, by the app itself', async () => {
        const { host } = await attach();
        const after = createComponent(OtherPage, { environmentInjector: TestBed.inject(EnvironmentInjector) });
        TestBed.inject(ApplicationRef).attachView(after.hostView);
        file.set({ name: 17 });
        await vi.waitFor(() => expect((after.location.nativeElement as HTMLElement).textContent).toBe('17'));
        host.destroy();
    });
});
