import { isDevMode, Service } from '@angular/core';
import dayjs from 'dayjs';
import localizedFormat from 'dayjs/plugin/localizedFormat';

import { makeSingleton } from '@singletons/core.singletons';
import { onIdle } from '@singletons/idle';

import { getLastSecond } from './utils/time';

dayjs.extend(localizedFormat);

export type CoreLogFunction = (message?: unknown, ...values: unknown[]) => void;

/** Writes to the console, each message behind the time and the name of the class that writes. */
export interface CoreLoggerInstance {
    log: CoreLogFunction;
    info: CoreLogFunction;
    warn: CoreLogFunction;
    debug: CoreLogFunction;
    error: CoreLogFunction;
}

/** Hands out named loggers. Never give them a token, a password or a private key. */
@Service()
export class CoreLoggerProvider {
    /** Whether messages are written. */
    enabled = true;

    /** Hundreds of messages come in the second in which the app starts. */
    private time = { second: 0, locale: '', text: '' };
    /**
     * Lines that are no more than notes. A console takes its time for each message, so in a built app they are written together, as
     * soon as there is nothing better to do, and always before what is said of a failure.
     */
    private notes: string[] = [];

    constructor() {
        globalThis.addEventListener?.('pagehide', () => this.writeNotes());
    }

    getInstance(className?: string): CoreLoggerInstance {
        const name = className || '';

        return {
            log: this.prepareLogFn((...values) => console.log(...values), name, true),
            info: this.prepareLogFn((...values) => console.info(...values), name),
            warn: this.prepareLogFn((...values) => console.warn(...values), name),
            debug: this.prepareLogFn((...values) => console.debug(...values), name, true),
            error: this.prepareLogFn((...values) => console.error(...values), name),
        };
    }

    private getTime(): string {
        const second = getLastSecond();
        const locale = dayjs.locale();
        if (this.time.second !== second || this.time.locale !== locale) {
            this.time = { second, locale, text: dayjs(second * 1000).format('l LTS') };
        }

        return this.time.text;
    }

    private prepareLogFn(logFn: CoreLogFunction, className: string, isNote = false): CoreLogFunction {
        return (message, ...values) => {
            if (!this.enabled) {
                return;
            }
            const line = `${this.getTime()} ${className}: ${message}`;
            if (isNote && !values.length && !isDevMode()) {
                this.addNote(line);
            } else {
                this.writeNotes();
                logFn(line, ...values);
            }
        };
    }

    private addNote(line: string): void {
        if (!this.notes.length) {
            onIdle(() => this.writeNotes(), 2000);
        }
        this.notes.push(line);
    }

    private writeNotes(): void {
        if (this.notes.length) {
            console.debug(this.notes.splice(0).join('\n'));
        }
    }
}

export class CoreLogger extends makeSingleton(CoreLoggerProvider) {}
