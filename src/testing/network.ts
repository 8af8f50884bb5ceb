import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';

/** Takes the network from the app, or gives it back, until the test restores its mocks. */
export function setOnline(isOnline: boolean): void {
    vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(isOnline);
}
