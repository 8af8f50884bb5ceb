import { createAnimation } from '@ionic/core/components';
import type { Animation, AnimationBuilder } from '@ionic/angular';

const EASING = 'cubic-bezier(0.36,0.66,0.04,1)';
const DURATION = 300;

const offScreen = (): string => (document.dir === 'rtl' ? 'translateX(-100%)' : 'translateX(100%)');

/** A panel that slides in from the side over the current screen, and leaves towards the side it came from. */
export const modalLateralEnter: AnimationBuilder = (element: HTMLElement): Animation => {
    const [panel, backdrop] = partsOf(element);
    panel
        .beforeStyles({ transform: offScreen(), opacity: 0.8 })
        .fromTo('transform', offScreen(), 'translateX(0)')
        .fromTo('opacity', 0.8, 1);
    backdrop.fromTo('opacity', 0.01, 0.4);

    return createAnimation().addElement(element).easing(EASING).duration(DURATION).addAnimation([panel, backdrop]);
};

export const modalLateralLeave: AnimationBuilder = (element: HTMLElement): Animation => {
    const [panel, backdrop] = partsOf(element);
    panel
        .beforeStyles({ transform: 'translateX(0)', opacity: 1 })
        .fromTo('transform', 'translateX(0)', offScreen())
        .fromTo('opacity', 1, 0.8);
    backdrop.fromTo('opacity', 0.4, 0);
    const content = createAnimation().addElement(element.querySelectorAll(':scope > .ion-page')).fromTo('opacity', 1, 0);

    return createAnimation().addElement(element).easing(EASING).duration(DURATION).addAnimation([panel, backdrop, content]);
};

function partsOf(element: HTMLElement): [Animation, Animation] {
    const root = element.shadowRoot ?? element;

    return [
        createAnimation().addElement(root.querySelector('.modal-wrapper')!),
        createAnimation().addElement(root.querySelector('ion-backdrop')!),
    ];
}
