import { TestBed } from '@angular/core/testing';

import { DeviceInformation } from '@device/information';

import { BrowserFileChooser } from './file-chooser';

const findField = () => document.body.querySelector<HTMLInputElement>('input[type=file]')!;

const createChooser = (system = 'other') => {
    TestBed.configureTestingModule({
        providers: [BrowserFileChooser, { provide: DeviceInformation, useValue: { system } }],
    });

    return TestBed.inject(BrowserFileChooser);
};

test.each(['change', 'cancel'])(
    'A field for files is in the page until its %s, or Safari may never tell of it',
    async (event) => {
        const choice = createChooser().getFile('image/*');
        const field = findField();
        expect([field.hidden, field.accept]).toEqual([true, 'image/*']);
        field.dispatchEvent(new Event(event));
        expect(await choice).toBeUndefined();
        expect(field.isConnected).toBe(false);
    },
);

test.each([
    ['ios', 'image/png,image/heic,image/jpeg,.heif', 'image/png,image/jpeg'],
    ['ios', 'image/heic', 'image/heic'],
    ['android', 'image/heic,image/jpeg', 'image/heic,image/jpeg'],
])('On %s, %s asks for %s: iPhones turn photos into JPEG where that will do', async (system, accept, asked) => {
    const choice = createChooser(system).getFile(accept);
    const field = findField();
    expect(field.accept).toBe(asked);
    field.dispatchEvent(new Event('cancel'));
    await choice;
});
