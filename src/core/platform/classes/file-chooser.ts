import { inject, Injectable } from '@angular/core';

import { DeviceFileChooser } from '@device/file-chooser';
import { DeviceInformation } from '@device/information';

/** How iPhones keep photos, which few computers can show. */
const HEIC = /^(?:image\/|\.)hei[cf]/;

@Injectable()
export class BrowserFileChooser extends DeviceFileChooser {
    private readonly isApple = inject(DeviceInformation).system === 'ios';

    getFile(accept = ''): Promise<File | undefined> {
        const input = document.createElement('input');
        input.type = 'file';
        input.accept = this.isApple ? withoutHeic(accept) : accept;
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

/** iPhones hand a photo over as JPEG unless their own kind is asked for. */
function withoutHeic(accept: string): string {
    const types = accept.split(',');

    return types.includes('image/jpeg') ? types.filter((type) => !HEIC.test(type)).join(',') : accept;
}
