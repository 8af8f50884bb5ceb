import { ɵɵdefineInjectable } from '@angular/core';
import { ModalController } from '@ionic/angular/modal-controller';
import { PopoverController } from '@ionic/angular/popover-controller';

// The toolkit expects these among the providers of the app, and so in the first load. Like its other controllers they can as well
// be made by whichever injector is asked for them first.
for (const controller of [ModalController, PopoverController]) {
    const definition = ɵɵdefineInjectable({ token: controller, providedIn: 'root', factory: () => new controller() });
    Object.defineProperty(controller, 'ɵprov', { value: definition });
}

export { ModalController, PopoverController };
