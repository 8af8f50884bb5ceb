import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

/** What a custom URL carries. */
export interface CoreCustomURLData {
    /** With its scheme whenever that is known. */
    siteUrl: string;
    username?: string;
    token?: string;
    privateToken?: string;
    /** What to open inside the site. */
    redirect?: string;
    /** Whether it carries a token. */
    isAuthenticationURL?: boolean;
    /** Whether it is the answer to a sign-on that this app began in a browser. */
    isSSOToken?: boolean;
    /** The screen that was to be opened when the sign-on began. */
    pageName?: string;
    pageParams?: Record<string, unknown>;
    /** What was recorded about the identity provider when the sign-on began. */
    ssoUrlParams?: Record<string, unknown>;
}

/** Why a launch could not be acted on. */
export class CoreCustomURLSchemesHandleError {
    constructor(
        /** A text, an error, or nothing when the URL makes no sense. */
        readonly error?: unknown,
        /** What was read from the URL, when reading got that far. */
        readonly data?: CoreCustomURLData,
    ) {}
}

/** Acts on the URLs of the app's own scheme: from the system, the in-app browser, or a scanned code. */
@Service()
export class CoreCustomURLSchemesProvider {
    isCustomURL(_url: string): boolean {
        throw new Error('Not built yet.');
    }

    /** Fails with a `CoreCustomURLSchemesHandleError`. */
    async handleCustomURL(_url: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** Tells the user about a failure of `handleCustomURL`. */
    treatHandleCustomURLError(_error: CoreCustomURLSchemesHandleError): void {
        throw new Error('Not built yet.');
    }
}

export class CoreCustomURLSchemes extends makeSingleton(CoreCustomURLSchemesProvider) {}
