import { DeviceGlobalization } from '@device/globalization';

export class BrowserGlobalizationError {
    static readonly UNKNOWN_ERROR = 0;
    static readonly FORMATTING_ERROR = 1;
    static readonly PARSING_ERROR = 2;
    static readonly PATTERN_ERROR = 3;

    constructor(
        readonly code: number,
        readonly message: string,
    ) {}
}

/** The browser's language. What depends on a locale otherwise is the date library's and the translations' business. */
export class BrowserGlobalization extends DeviceGlobalization {
    getPreferredLanguage(): Promise<{ value: string }> {
        return this.getLocaleName();
    }

    async getLocaleName(): Promise<{ value: string }> {
        const value = this.getCurrentlocale();
        if (!value) {
            throw new BrowserGlobalizationError(BrowserGlobalizationError.UNKNOWN_ERROR, 'Cannot get language');
        }

        return { value };
    }

    getCurrentlocale(): string {
        return navigator.language;
    }

    dateToString = this.refuse;
    getCurrencyPattern = this.refuse;
    getDateNames = this.refuse;
    getDatePattern = this.refuse;
    getFirstDayOfWeek = this.refuse;
    getNumberPattern = this.refuse;
    isDayLightSavingsTime = this.refuse;
    numberToString = this.refuse;
    stringToDate = this.refuse;
    stringToNumber = this.refuse;

    private async refuse(): Promise<never> {
        throw new BrowserGlobalizationError(BrowserGlobalizationError.UNKNOWN_ERROR, 'Not supported.');
    }
}
