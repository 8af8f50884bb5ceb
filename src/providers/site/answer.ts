import type { CoreWSErrorFields } from '../ws';

import { dropNulls, fitToShape } from './shape';

/** One answer for several callers. Each gets a copy of its own, since callers change what they receive. */
export class CoreSiteAnswer {
    /** Whether something has changed on the site since it was stored. */
    isOutdated = false;
    /** When it was stored, in milliseconds, as far as that is known. */
    storedAt?: number;
    private isGiven = false;

    private constructor(
        private value: unknown,
        private text?: string,
    ) {}

    /** Fails when the text is no JSON. */
    static fromText(text: string): CoreSiteAnswer {
        return new CoreSiteAnswer(JSON.parse(text), text);
    }

    /** @param text The same as JSON, if it is at hand. */
    static fromValue(value: unknown, text?: string): CoreSiteAnswer {
        return new CoreSiteAnswer(value, text);
    }

    /** For a look at the answer before it is given away. */
    peek(): unknown {
        return this.value;
    }

    /** The error that a site sent, or that was stored, in place of an answer. */
    getError(): CoreWSErrorFields | undefined {
        const content = this.value as CoreWSErrorFields | null | undefined;
        const isError =
            !!content && typeof content === 'object' && (content.exception !== undefined || content.errorcode !== undefined);

        return isError ? content : undefined;
    }

    /** Whether this is what a reader needs, or tells why there is nothing. Leaves out odd records of lists. */
    isUsable(shape: unknown): boolean {
        if (shape === undefined || this.getError()) {
            return true;
        }
        const leftOut: unknown[] = [];
        const isUsable = fitToShape(this.value, shape, leftOut);
        if (leftOut.length) {
            this.text = undefined;
        }

        return isUsable;
    }

    /** The answer as JSON; undefined when there is none. Must be read before the first copy is given, or at its giving. */
    toText(): string | undefined {
        return (this.text ??= JSON.stringify(this.value));
    }

    /**
     * @param isShared Whether somebody else may ask for a copy too. Parsing anew is the fastest way to make one.
     * @param shape What the reader needs, if it has said so. Others, such as scripts of sites, get each null as the site sent it.
     */
    copy<T>(isShared: boolean, shape?: unknown): T {
        const value = this.take(isShared);
        if (shape !== undefined && this.text?.includes('null') !== false) {
            dropNulls(value);
        }

        return value as T;
    }

    private take(isShared: boolean): unknown {
        if (!this.isGiven) {
            if (isShared) {
                this.toText();
            }
            this.isGiven = true;
            const { value } = this;
            this.value = undefined;

            return value;
        }

        return this.text === undefined ? undefined : JSON.parse(this.text);
    }
}
