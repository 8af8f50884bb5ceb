import { Service } from '@angular/core';
import dayjs from 'dayjs';
import localizedFormat from 'dayjs/plugin/localizedFormat';

import { makeSingleton } from '@singletons/core.singletons';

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

    getInstance(className?: string): CoreLoggerInstance {
        const name = className || '';

        return {
            log: this.prepareLogFn((...values) => console.log(...values), name),
            info: this.prepareLogFn((...values) => console.info(...values), name),
            warn: this.prepareLogFn((...values) => console.warn(...values), name),
            debug: this.prepareLogFn((...values) => console.debug(...values), name),
            error: this.prepareLogFn((...values) => console.error(...values), name),
        };
    }

    private prepareLogFn(logFn: CoreLogFunction, className: string): CoreLogFunction {
        return (message, ...values) => {
            if (this.enabled) {
                logFn(`${dayjs().format('l LTS')} ${className}: ${message}`, ...values);
            }
        };
    }
}

export class CoreLogger extends makeSingleton(CoreLoggerProvider) {}
