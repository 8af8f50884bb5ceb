/**
 * Names of style classes for Angular's `animate.enter` and `animate.leave`; the movements themselves are in
 * `src/theme/_animations.scss`.
 */
export interface CoreAnimation {
    enter: string;
    leave: string;
}

/** Content appears and disappears by fading. */
export const coreShowHideAnimation: CoreAnimation = { enter: 'core-fade-in', leave: 'core-fade-out' };

/** Content slides in from a side, a little too far, and leaves by the same side. */
export const coreSlideInOut: Record<'fromLeft' | 'fromRight', CoreAnimation> = {
    fromLeft: { enter: 'core-slide-in-left', leave: 'core-slide-out-left' },
    fromRight: { enter: 'core-slide-in-right', leave: 'core-slide-out-right' },
};
