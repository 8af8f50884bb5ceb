import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { provideTesting } from '@testing/providers';

import { CoreChoices } from './choices';

describe('A menu of choices', () => {
    const open = async (present: (entries: HTMLElement[]) => void) => {
        const popover = document.createElement('ion-popover');
        popover.innerHTML = ['false', 'true', 'false']
            .map((isCurrent) => `<a tabindex="0" role="menuitemradio" aria-checked="${isCurrent}"></a>`)
            .join('');
        document.body.append(popover);
        const entries = [...popover.querySelectorAll('a')];
        const overlay = Object.assign(popover, {
            present: async () => present(entries),
            onWillDismiss: async () => ({ data: undefined }),
        });
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        TestBed.overrideProvider(PopoverController, { useValue: { create: async () => overlay } });
        await TestBed.inject(CoreChoices).choose(new Event('click'), []);
        const focused = entries.indexOf(document.activeElement as HTMLAnchorElement);
        popover.remove();

        return focused;
    };

    it('gives the focus back before what was chosen begins, which may open a form', async () => {
        const opener = document.body.appendChild(document.createElement('button'));
        opener.focus();
        await open((entries) => entries[0].focus());
        expect(document.activeElement).toBe(opener);
        opener.remove();
    });

    it('begins with what is in force, and leaves the focus where quick people have moved it', async () => {
        expect(await open(() => undefined)).toBe(1);
        TestBed.resetTestingModule();
        expect(await open((entries) => entries[2].focus())).toBe(2);
    });
});
