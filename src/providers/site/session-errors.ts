import { CoreEventsProvider } from '../events';
import { CoreWSError } from '../ws';

/** What the login service does something about, by the site's error codes. */
const SESSION_EVENTS = {
    invalidtoken: CoreEventsProvider.SESSION_EXPIRED,
    forcepasswordchangenotice: CoreEventsProvider.PASSWORD_CHANGE_FORCED,
    usernotfullysetup: CoreEventsProvider.USER_NOT_FULLY_SETUP,
    sitepolicynotagreed: CoreEventsProvider.SITE_POLICY_NOT_AGREED,
} as const;

export function isTokenError({ errorcode, message }: Partial<CoreWSError>): boolean {
    return (
        errorcode === 'invalidtoken' || (errorcode === 'accessexception' && !!message?.includes('Invalid token - token expired'))
    );
}

/** Tells the app that a session ended, or that the user has to do something first. */
export class CoreSiteSessionErrors {
    /** When each event was last fired. */
    private readonly announced = new Map<string, number>();

    constructor(private readonly events: CoreEventsProvider) {}

    /**
     * Gives whether somebody acts on the error.
     *
     * @param startTime When the failed request was made. The requests made together with it fail alike, and one word is enough.
     */
    announce(error: Partial<CoreWSError>, data: object, siteId: string | undefined, startTime: number): boolean {
        if (!siteId) {
            // Somebody is just logging in, and is told by the login itself.
            return false;
        }
        if (error.errorcode === 'userdeleted') {
            this.events.trigger(CoreEventsProvider.USER_DELETED, { params: { ...data } }, siteId);

            return false;
        }

        const event = isTokenError(error)
            ? CoreEventsProvider.SESSION_EXPIRED
            : SESSION_EVENTS[error.errorcode as keyof typeof SESSION_EVENTS];
        if (event && startTime > (this.announced.get(event) ?? -Infinity)) {
            this.announced.set(event, performance.now());
            this.events.trigger(event, {}, siteId);
        }

        return !!event;
    }
}
