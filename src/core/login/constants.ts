/** How a site wants its users to log in. */
export const LoginType = { app: 1, browser: 2, embeddedBrowser: 3 } as const;
