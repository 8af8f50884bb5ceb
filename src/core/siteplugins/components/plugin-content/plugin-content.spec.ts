import { ChangeDetectionStrategy, Component, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import type { CoreSitePluginsContent } from '../../providers/records';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsPluginContentComponent } from './plugin-content';

@Component({
    selector: 'core-test-host',
    template: `
        <div class="ion-page">
            <form name="answer"><input name="text" value="from the page below" /></form>
        </div>
        <div class="ion-page">
            <core-site-plugins-plugin-content
                component="local_test"
                method="first"
                [args]="{ courseid: 5 }"
                (onContentLoaded)="loads.push(content().dataLoaded())"
            />
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSitePluginsPluginContentComponent],
})
class HostComponent {
    readonly content = viewChild.required(CoreSitePluginsPluginContentComponent);
    readonly loads: boolean[] = [];
}

const answer = (html: string, otherdata = {}): CoreSitePluginsContent => ({ templates: [{ id: 'main', html }], otherdata });

describe('CoreSitePluginsPluginContentComponent', () => {
    let content: CoreSitePluginsPluginContentComponent;
    let host: HostComponent;
    let element: HTMLElement;
    let sitePlugins: CoreSitePluginsProvider;
    let see: (text: string) => Promise<void>;

    const start = (first: CoreSitePluginsContent | Promise<CoreSitePluginsContent>) => {
        vi.mocked(sitePlugins.getContent).mockImplementationOnce(async () => first);
        const fixture = TestBed.createComponent(HostComponent);
        host = fixture.componentInstance;
        element = fixture.nativeElement;
        document.body.append(element);
        fixture.detectChanges();
        content = host.content();
        see = (text) =>
            vi.waitFor(() => {
                fixture.detectChanges();
                expect(element.querySelector('core-compile-html')?.textContent).toContain(text);
            });
    };

    beforeEach(() => {
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: provideTesting() });
        sitePlugins = TestBed.inject(CoreSitePluginsProvider);
        vi.spyOn(sitePlugins, 'getContent').mockResolvedValue(answer('other'));
        vi.spyOn(sitePlugins, 'invalidateContent').mockResolvedValue();
        vi.spyOn(sitePlugins, 'invalidateCallWS').mockResolvedValue();
        vi.spyOn(sitePlugins, 'callWS').mockResolvedValue({ id: 3 });
    });

    afterEach(() => vi.restoreAllMocks());

    it('lets the script take part once it is there, and keeps what it showed when a refresh fails', async () => {
        const first = Promise.withResolvers<CoreSitePluginsContent>();
        start(first.promise);
        const call = content.callComponentFunction('ionViewDidEnter');
        expect(content.hasComponentFunction('ionViewCanLeave')).toBe(false);
        first.resolve({ ...answer('<p>first</p>'), javascript: 'this.ionViewDidEnter = this.ionViewCanLeave = () => 7;' });
        await see('first');
        expect(await call).toBe(7);
        expect(content.hasComponentFunction('ionViewCanLeave')).toBe(true);
        expect(host.loads).toEqual([false]);

        vi.mocked(sitePlugins.getContent).mockRejectedValueOnce(new Error('No network'));
        await content.refreshContent();
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('No network');
        await see('first');
        expect(content.dataLoaded()).toBe(true);
    });

    it('shows the newest of several answers, whichever comes last', async () => {
        const slow = Promise.withResolvers<CoreSitePluginsContent>();
        start(slow.promise);
        vi.mocked(sitePlugins.getContent).mockResolvedValueOnce(answer('<p>second</p>'));
        await content.updateContent({ id: 2 }, undefined, 'second');
        slow.resolve(answer('<p>first</p>'));
        await see('second');

        await content.refreshContent();
        expect(sitePlugins.getContent).toHaveBeenLastCalledWith('local_test', 'second', { id: 2 }, expect.anything(), '');
    });

    it('leaves alone what somebody has begun, if only with a click, when newer content comes late', async () => {
        start(answer('Agree <input type="checkbox">'));
        await see('Agree');
        element.querySelector<HTMLElement>('[type=checkbox]')!.click();
        const tellAge = vi.fn();
        await content['takeOver'](tellAge);
        expect(tellAge).toHaveBeenCalledOnce();
        await see('Agree');
    });

    it('sends what the template says, the other data and the form on its own page, and once for two taps', async () => {
        start(
            answer(
                `<form name="answer"><input name="text" value="mine"></form>
                 <button core-site-plugins-call-ws name="local_test_save" [params]="{ text: 'x', list: 'x', id: 1 }" useOtherDataForWS
                    [preSets]="{ getFromCache: 0, saveToCache: 0 }" form="answer" successMessage refreshOnSuccess="true">Save</button>`,
                { list: [1, 2] },
            ),
        );
        await see('Save');
        const button = element.querySelector('button')!;
        button.click();
        button.click();
        await see('other');
        expect(sitePlugins.callWS).toHaveBeenCalledExactlyOnceWith(
            'local_test_save',
            { text: 'mine', list: '[1,2]', id: 1 },
            { getFromCache: 0, saveToCache: 0, isChange: true },
        );
        expect(sitePlugins.invalidateCallWS).toHaveBeenCalledOnce();
        expect(TestBed.inject(TestOverlays).toasts).toHaveLength(1);
    });

    it('shows what came of a call also to who looks at another page until then, or they would send it again', async () => {
        const result = Promise.withResolvers<object>();
        vi.mocked(sitePlugins.callWS).mockReturnValue(result.promise as never);
        start(answer('<button core-site-plugins-call-ws-new-content name="a" method="done" samePage="true">Send</button>'));
        await see('Send');
        element.querySelector('button')!.click();
        element.querySelector('.ion-page:last-child')!.checkVisibility = () => false;
        vi.mocked(sitePlugins.getContent).mockResolvedValueOnce(answer('Sent'));
        result.resolve({});
        await see('Sent');
    });

    it('says that a call failed unless the template does', async () => {
        vi.mocked(sitePlugins.callWS).mockRejectedValue(new Error('Refused'));
        start(
            answer(
                `<button core-site-plugins-call-ws name="a" showError="false" (onError)="told = $event.message">{{ told }}</button>
                 <button core-site-plugins-call-ws-new-content name="b" method="second">Open</button>`,
            ),
        );
        await see('Open');
        element.querySelector('button')!.click();
        await see('Refused');
        expect(TestBed.inject(TestOverlays).alerts).toHaveLength(0);
        element.querySelectorAll('button')[1].click();
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('Refused');
    });
});
