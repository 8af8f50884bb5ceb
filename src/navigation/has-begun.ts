import { CoreApp } from '@providers/app';

import { hasBegunForm } from './unsaved-form';

/**
 * Whether somebody is in the middle of something: a text, an attempt, a package. To be asked before anything that ends the app or the
 * session without being asked for.
 */
export const hasBegunAnything = async (): Promise<boolean> =>
    (await hasBegunForm()) || (await CoreApp.instance.getRootNavController().hasBegun());
