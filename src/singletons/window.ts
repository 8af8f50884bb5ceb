import { NavController } from '@app/nav/nav-controller';

export interface CoreWindowOpenOptions {
    /** Where to open screens if a link handler takes the address. */
    navCtrl?: NavController;
}

/** Opens addresses without letting them replace the app. */
export class CoreWindow {
    static async open(_url: string, _name?: string, _options: CoreWindowOpenOptions = {}): Promise<void> {
        throw new Error('Not built yet.');
    }
}
