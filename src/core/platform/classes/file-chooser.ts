import { DeviceFileChooser } from '@device/file-chooser';

export class BrowserFileChooser extends DeviceFileChooser {
    getFile(accept = ''): Promise<File | undefined> {
        const input = document.createElement('input');
        input.type = 'file';
        input.accept = accept;

        return new Promise((resolve) => {
            input.addEventListener('change', () => resolve(input.files?.[0]));
            input.addEventListener('cancel', () => resolve(undefined));
            input.click();
        });
    }
}
