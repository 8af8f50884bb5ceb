import { createAnimation } from '@ionic/core/components';
import type { Animation, AnimationBuilder } from '@ionic/angular';

const DURATION = 500;
const EASING = 'cubic-bezier(0.36,0.66,0.04,1)';
const CENTER = 'translateX(0%)';
const OFF_OPACITY = 0.8;

interface PageTransitionOptions {
    enteringEl: HTMLElement;
    leavingEl?: HTMLElement;
    direction?: 'forward' | 'back';
    duration?: number;
}

/** Moves whole pages sideways. Moving their parts one by one, as the toolkit does, tears at tab bars and split views. */
export const corePageTransition: AnimationBuilder = (_base: HTMLElement, options: PageTransitionOptions): Animation => {
    const towardsEnd = document.dir === 'rtl' ? -1 : 1;
    const isBack = options.direction === 'back';
    const above = `translateX(${towardsEnd * 100}%)`;
    const below = `translateX(${towardsEnd * -33}%)`;

    const entering = createAnimation()
        .addElement(options.enteringEl)
        .beforeRemoveClass('ion-page-invisible')
        .fromTo('transform', isBack ? below : above, CENTER)
        .fromTo('opacity', isBack ? OFF_OPACITY : 1, 1)
        .afterClearStyles(['transform', 'opacity']);
    const transition = createAnimation()
        .duration(options.duration || DURATION)
        .easing(EASING)
        .addAnimation(entering);

    if (options.leavingEl) {
        transition.addAnimation(
            createAnimation()
                .addElement(options.leavingEl)
                .fromTo('transform', CENTER, isBack ? above : below)
                .fromTo('opacity', 1, isBack ? 1 : OFF_OPACITY)
                .afterClearStyles(['transform', 'opacity']),
        );
    }

    return transition;
};
