/** Which way into a course an enrolment method offers. The names are the site's. */
export const EnrolmentType = { self: 'self', guest: 'guest', paypal: 'paypal' } as const;

/** The first screen that a user chose on the site. */
export const UserHomePage = { siteHome: 0, dashboard: 1 } as const;
