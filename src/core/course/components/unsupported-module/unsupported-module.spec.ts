import { TestBed } from '@angular/core/testing';

import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCourseModuleDelegate } from '../../providers/module-delegate';
import { CoreCourseUnsupportedModuleComponent } from './unsupported-module';

it.each([
    ['the site switched its type off', true, true, 'core.course.activitydisabled', true],
    ['the site is too old for it', false, true, 'core.course.activitynotyetviewablesiteupgradeneeded', false],
    ['the site keeps its files', false, true, 'core.cannotdownloadfiles', false, false],
    ['the app does not know its type', false, false, 'core.course.activitynotyetviewableremoteaddon', true],
])('an activity that cannot be shown says why: %s', (_, isDisabled, hasHandler, message, asksAdmin, canDownloadFiles = true) => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    const delegate = TestBed.inject(CoreCourseModuleDelegate);
    vi.spyOn(delegate, 'isModuleDisabledInSite').mockReturnValue(isDisabled);
    vi.spyOn(delegate, 'hasHandler').mockReturnValue(hasHandler);
    vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue({
        canDownloadFiles: () => canDownloadFiles,
    } as CoreSite);
    const fixture = TestBed.createComponent(CoreCourseUnsupportedModuleComponent);
    fixture.componentRef.setInput('module', { id: 1, instance: 1, name: 'Map', modname: 'map' });
    fixture.detectChanges();
    const host = fixture.nativeElement as HTMLElement;

    expect(host.textContent).toContain(message);
    expect(host.textContent.includes('core.course.askadmintosupport')).toBe(asksAdmin);
    // Without an address there is nothing to open.
    expect(host.querySelector('ion-button')).toBeNull();
});
