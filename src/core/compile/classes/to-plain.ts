import { isSignal, isWritableSignal } from '@angular/core';

const known = new WeakMap<object, object>();
/** What is behind those for templates: the app's parts know each other only by that. */
const originals = new WeakMap<object, object>();
const toOriginal = (value: unknown): unknown => originals.get(value as object) ?? value;

/**
 * A part of the app as templates of sites know it: with plain values in place of its signals.
 *
 * @param own What only templates find there.
 */
export function toPlain<T>(part: T, own: Record<PropertyKey, unknown> = {}): T {
    if (typeof part !== 'object' || !part) {
        return part;
    }
    let plain = known.get(part);
    if (!plain) {
        plain = Object.values(part).some(isSignal) ? describe(part, own) : part;
        known.set(part, plain);
    }

    return plain as T;
}

/** Parts lead on to others, as tabs to the selected one. All else is as scripts get it from services. */
function toPlainMember(value: unknown): unknown {
    if (!Array.isArray(value)) {
        return isPart(value) ? toPlain(value) : value;
    }
    if (!isPart(value[0])) {
        return value;
    }
    const plain = known.get(value) ?? value.map((part) => toPlain(part));
    known.set(value, plain);

    return plain;
}

function isPart(value: unknown): boolean {
    const type = (value as object | undefined)?.constructor;

    return typeof type === 'function' && ('ɵcmp' in type || 'ɵdir' in type);
}

function describe(part: object, own: Record<PropertyKey, unknown>): object {
    const plain = new Proxy(part, {
        get: (_, name) => {
            const value: unknown = Object.hasOwn(own, name) ? own[name] : Reflect.get(part, name);
            if (isSignal(value)) {
                return toPlainMember(value());
            }
            if (typeof value !== 'function' || name === 'constructor' || Object.hasOwn(own, name)) {
                return value;
            }

            // A new one each time would count as a change wherever a template hands it on.
            return (own[name] = (...args: unknown[]) => toPlainMember(Reflect.apply(value, part, args.map(toOriginal))));
        },
        set: (_, name, value) => {
            const member: unknown = Reflect.get(part, name);
            if (isWritableSignal(member)) {
                member.set(toOriginal(value));
            } else {
                own[name] = value;
            }

            return true;
        },
    });
    originals.set(plain, part);

    return plain;
}
