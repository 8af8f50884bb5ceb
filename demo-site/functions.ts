import type { Call } from './call.ts';
import { SiteError } from './errors.ts';

/** How one parameter of a web-service function is checked and read. */
export interface Param<T> {
    read(value: unknown, path: string): T;
    /** Present when the parameter may be left out; gives the value it then has. */
    missing?: () => T;
}

export type Shape = Record<string, Param<unknown>>;
export type Values<S extends Shape> = { [K in keyof S]: S[K] extends Param<infer T> ? T : never };

export interface WsFunction {
    params: Shape;
    /** Whether the function may be called before login, through the AJAX endpoint. */
    open?: boolean;
    run(call: Call, values: Record<string, unknown>): unknown;
}

function refuse(path: string, why: string): never {
    throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
        exception: 'invalid_parameter_exception',
        debuginfo: `${path} => ${why}`,
    });
}

/**
 * Declares a web-service function: its parameters, and what it does with them. A parameter that is missing, unknown or of the
 * wrong type is refused before `run` is called.
 */
export function fn<S extends Shape>(
    params: S,
    run: (call: Call, values: Values<S>) => unknown,
    options: { open?: boolean } = {},
): WsFunction {
    return { params, run: run as WsFunction['run'], ...options };
}

export const int: Param<number> = {
    read(value, path) {
        const text = typeof value === 'number' ? String(value) : value;
        return typeof text === 'string' && /^-?\d{1,15}$/.test(text) ? Number(text) : refuse(path, 'a whole number is expected');
    },
};

export const float: Param<number> = {
    read(value, path) {
        const text = typeof value === 'number' ? String(value) : value;
        return typeof text === 'string' && /^-?\d+(\.\d+)?$/.test(text) ? Number(text) : refuse(path, 'a number is expected');
    },
};

export const bool: Param<boolean> = {
    read(value, path) {
        if (value === true || value === 1 || value === '1') {
            return true;
        }
        return value === false || value === 0 || value === '0' ? false : refuse(path, '0 or 1 is expected');
    },
};

export const text: Param<string> = {
    read(value, path) {
        return typeof value === 'string' || typeof value === 'number' ? String(value) : refuse(path, 'a text is expected');
    },
};

/** A text that may only be one of those given. */
export function oneOf<const T extends string>(...allowed: T[]): Param<T> {
    return {
        read: (value, path) =>
            allowed.includes(String(value) as T)
                ? (String(value) as T)
                : refuse(path, `one of ${allowed.join(', ')} is expected`),
    };
}

export function list<T>(item: Param<T>): Param<T[]> {
    return {
        read(value, path) {
            const items = Array.isArray(value) ? value : toList(value);
            return items
                ? items.map((entry, index) => item.read(entry, `${path}[${index}]`))
                : refuse(path, 'a list is expected');
        },
    };
}

export function record<S extends Shape>(shape: S): Param<Values<S>> {
    return { read: (value, path) => readValues(shape, value, path) };
}

export function optional<T>(param: Param<T>): Param<T | undefined>;
export function optional<T>(param: Param<T>, fallback: T): Param<T>;
export function optional<T>(param: Param<T>, fallback?: T): Param<T | undefined> {
    return { read: param.read, missing: () => fallback };
}

/** Checks the values given for a function or a record against their declaration. */
export function readValues<S extends Shape>(shape: S, given: unknown, path = ''): Values<S> {
    if (typeof given !== 'object' || given === null || (Array.isArray(given) && given.length)) {
        return refuse(path || 'parameters', 'named values are expected');
    }
    const values = given as Record<string, unknown>;
    const unknown = Object.keys(values).filter((name) => !Object.hasOwn(shape, name));
    if (unknown.length) {
        refuse(path || 'parameters', `unexpected keys (${unknown.join(', ')}) detected`);
    }

    const result: Record<string, unknown> = {};
    for (const [name, param] of Object.entries(shape)) {
        const at = path ? `${path}.${name}` : name;
        if (Object.hasOwn(values, name)) {
            result[name] = param.read(values[name], at);
        } else if (param.missing) {
            result[name] = param.missing();
        } else {
            refuse(at, 'missing required key in single structure');
        }
    }

    return result as Values<S>;
}

/** Form fields name list items by number: `ids[0]`, `ids[1]`. */
function toList(value: unknown): unknown[] | undefined {
    if (typeof value !== 'object' || value === null) {
        return undefined;
    }
    const entries = Object.entries(value);
    return entries.every(([key]) => /^\d+$/.test(key)) ? entries.map(([, entry]) => entry) : undefined;
}
