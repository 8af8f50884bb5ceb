/**
 * What a site's web server has to send with every answer, so that browsers let the app read it. README.md says so to those who run
 * one, and the demo site sends this and no more.
 */
export const headersForApps = {
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Expose-Headers': 'Date, Retry-After',
};
