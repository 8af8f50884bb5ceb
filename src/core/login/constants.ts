/** How a site wants its users to log in. */
export const LoginType = { app: 1, browser: 2, embeddedBrowser: 3 } as const;

/** Where people learn how to get a site of their own. */
export const GETTING_STARTED_URL = 'https://brelvo.example/getstarted/';

/** The setting that says that the welcome was seen. */
export const ONBOARDING_DONE = 'onboarding_done';

export const FAQ_QRCODE_IMAGE_HTML = '<img src="assets/img/login/where-is-qr-code.svg" alt="" class="core-faq-image">';
export const FAQ_URL_IMAGE_HTML = '<img src="assets/img/login/where-is-address.svg" alt="" class="core-faq-image">';
