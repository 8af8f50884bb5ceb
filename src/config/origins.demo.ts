import { readDemoSetting } from './demo-setting';

/** Below the app, unless a test has a domain for them. */
export const packageOrigins = readDemoSetting('package-origins') ?? '';
export const appOrigin = '';
