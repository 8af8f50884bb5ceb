import { inject, Service } from '@angular/core';
import { AlertController } from '@ionic/angular/alert-controller';
import { TranslateService } from '@ngx-translate/core';

import { DeviceLocalNotification, getPlainText } from '@device/local-notifications';

const MAX_TEXTS = 3;
const TEXT_LIFETIME = 4000;

interface PopoverText {
    id: number;
    text: string;
    timer: ReturnType<typeof setTimeout>;
}

/** Shows notifications inside the app, in one alert for all of the same title. */
@Service()
export class CoreLocalNotificationPopover {
    private readonly alerts = inject(AlertController);
    private readonly translate = inject(TranslateService);

    private title = '';
    private texts: PopoverText[] = [];
    private alert?: Promise<HTMLIonAlertElement>;

    async show(notification: DeviceLocalNotification): Promise<void> {
        const { id, title } = notification;
        const text = getPlainText(notification);
        if (!title || !text) {
            return;
        }

        if (this.alert && this.title === title) {
            if (this.texts.some((shown) => shown.id === id)) {
                return;
            }
        } else {
            this.clear();
        }

        this.title = title;
        this.texts.push({ id, text, timer: setTimeout(() => void this.removeOldest(), TEXT_LIFETIME) });
        if (this.texts.length > MAX_TEXTS) {
            clearTimeout(this.texts.shift()?.timer);
        }
        await this.refresh();
    }

    private async removeOldest(): Promise<void> {
        if (this.texts.length > 1) {
            this.texts.shift();
            await this.refresh();
        } else {
            const alert = this.alert;
            this.forget();
            await (await alert)?.dismiss();
        }
    }

    private async refresh(): Promise<void> {
        this.alert ??= this.createAlert();
        const alert = await this.alert;

        alert.header = this.title;
        alert.message = this.texts.map(({ text }) => text).join('\n\n');
    }

    private async createAlert(): Promise<HTMLIonAlertElement> {
        const alert = await this.alerts.create({
            cssClass: 'core-inapp-notification',
            backdropDismiss: false,
            buttons: [{ text: this.translate.instant('core.dismiss'), role: 'cancel', handler: () => this.forget() }],
        });
        await alert.present();

        return alert;
    }

    private forget(): void {
        this.clear();
        this.alert = undefined;
    }

    private clear(): void {
        this.texts.forEach(({ timer }) => clearTimeout(timer));
        this.texts = [];
    }
}
