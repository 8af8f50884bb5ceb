import { BrowserFileChooser } from './file-chooser';

test.each(['change', 'cancel'])(
    'A field for files is in the page until its %s, or Safari may never tell of it',
    async (event) => {
        const choice = new BrowserFileChooser().getFile('image/*');
        const field = document.body.querySelector<HTMLInputElement>('input[type=file][accept="image/*"]')!;
        expect(field.hidden).toBe(true);
        field.dispatchEvent(new Event(event));
        expect(await choice).toBeUndefined();
        expect(field.isConnected).toBe(false);
    },
);
