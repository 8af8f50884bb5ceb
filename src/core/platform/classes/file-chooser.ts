import { DeviceFileChooser } from '@device/file-chooser';

export class BrowserFileChooser extends DeviceFileChooser {
    getFile(accept = ''): Promise<File | undefined> {
        const input = document.createElement('input');
        input.type = 'file';
        input.accept = accept;
        input.hidden = true;
        // Safari may forget one that is in no document, and never tell what was chosen.
        document.body.append(input);

        return new Promise((resolve) => {
            const finish = (file?: File) => {
                input.remove();
                resolve(file);
            };
            input.addEventListener('change', () => finish(input.files?.[0]));
            input.addEventListener('cancel', () => finish());
            input.click();
        });
    }
}
