import { packageOrigins } from '../config/origins';

/** `appOrigin` of the build's settings. The player alone has it. */
declare const QL_APP_ORIGIN: string;

type Place = Pick<Location, 'protocol' | 'host'>;

/** Whether all packages play on one origin. */
export const isShared = (pattern = packageOrigins) => !!pattern && !pattern.includes('*');

/** The origin on which the package with this name plays, as the app at this place sees it. */
export function getPlayerOrigin(name: string, { protocol, host }: Place, pattern = packageOrigins): string {
    return (pattern || `${protocol}//*.${host}`).replace('*', name);
}

/** The origin of the app, as a player at this place sees it. */
export function getAppOrigin({ protocol, host }: Place, configured = QL_APP_ORIGIN): string {
    return configured || `${protocol}//${host.slice(host.indexOf('.') + 1)}`;
}
