import { baseConfig } from './config/base';
import { edition } from './config/edition';
import { CoreConfig } from './config/types';

/** The settings with which this edition of the app is built. */
export const CoreConfigConstants: CoreConfig = { ...baseConfig, ...edition };
