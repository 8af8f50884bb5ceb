import { CoreApp } from '@providers/app';
import { isUploading } from '@providers/ws/transfers';

import { hasBegunForm } from './unsaved-form';

/**
 * Whether somebody is in the middle of something: a text, an attempt, a package, or a file that is going up. To be asked before anything
 * that ends the app or the session without being asked for.
 */
export const hasBegunAnything = async (): Promise<boolean> =>
    isUploading() || (await hasBegunForm()) || (await CoreApp.instance.getRootNavController().hasBegun());
