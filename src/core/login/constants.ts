/** How a site wants its users to log in. */
export const LoginType = { app: 1, browser: 2, embeddedBrowser: 3 } as const;

/** Where people learn how to get a site of their own. */
export const GETTING_STARTED_URL = 'https://brelvo.example/getstarted/';
