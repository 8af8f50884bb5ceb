/**
 * Where stored packages and pages play: each on an origin of its own, whose name takes the place of "*", such as
 * "https://*.packages.example". Without a "*" they share one, where only one plays at a time. The empty text puts them below the
 * app's own host, http://NAME.localhost:8100, which is for trying things out: packages can set cookies for the whole domain that they
 * are on, so theirs should be another one than that of the app.
 */
export const packageOrigins = '';

/** Where the app is, such as "https://app.school.example", if packages do not play below it. Only there they may be shown. */
export const appOrigin = '';
