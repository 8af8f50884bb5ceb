import { CoreError } from '@classes/error';
import { SQLiteDB } from '@classes/sqlitedb';
import { CoreSite } from '@providers/site';

type Members = Record<PropertyKey, unknown>;

/**
 * Hands services to scripts of a site, for the account on screen alone: whatever a service is asked about another account, or would
 * give of one, is refused.
 */
export class AccountGuard {
    private readonly guarded = new WeakMap<object, object>();
    /** What is behind the objects that scripts get: services know only that. */
    private readonly originals = new WeakMap<object, unknown>();

    /**
     * @param isOffered Whether scripts may have a service that another one uses.
     * @param getSite The account on screen.
     * @param getOtherIds The ids of all other accounts. They name rows, databases and folders.
     */
    constructor(
        private readonly isOffered: (service: object) => boolean,
        private readonly getSite: () => CoreSite | undefined,
        private readonly getOtherIds: () => readonly string[],
    ) {}

    guard<T extends object>(service: T): T {
        let guarded = this.guarded.get(service);
        if (!guarded) {
            const functions = new Map<unknown, unknown>();
            guarded = new Proxy(service, {
                get: (target, key) => {
                    const value = Reflect.get(target, key, target) ?? getConstant(target, key);
                    if (typeof value !== 'function') {
                        return this.guardMember(value);
                    }
                    if (!functions.has(value)) {
                        functions.set(value, this.guardFunction(value as () => unknown, target));
                    }

                    return functions.get(value);
                },
                set: (target, key, value) => Reflect.set(target, key, value, target),
            });
            this.guarded.set(service, guarded);
            this.originals.set(guarded, service);
        }

        return guarded as T;
    }

    private guardFunction(member: () => unknown, service: object): unknown {
        return new Proxy(member, {
            apply: (target, _receiver, args) => {
                const originals = args.map((value) => this.originals.get(value) ?? value);
                originals.flat().forEach((value) => this.refuseOthers(value));

                return this.guardResult(Reflect.apply(target, service, originals));
            },
        });
    }

    /** What a service consists of is not for scripts, unless it is data or a service that they have anyway. */
    private guardMember(value: unknown): unknown {
        if (typeof value !== 'object' || !value) {
            return value;
        }
        if (this.isOffered(value)) {
            return this.guard(value);
        }
        const prototype = Object.getPrototypeOf(value);
        const isData = Array.isArray(value) || prototype === Object.prototype || prototype === null || 'subscribe' in value;

        return isData && !this.isOfOther(value) ? value : undefined;
    }

    private guardResult(value: unknown): unknown {
        if (value instanceof Promise) {
            return value.then((result) => this.guardResult(result));
        }
        if (Array.isArray(value)) {
            return value.some((item) => this.isOfOther(item)) ? value.filter((item) => !this.isOfOther(item)) : value;
        }
        this.refuseOthers(value);

        return leadsOn(value) ? this.guard(value) : value;
    }

    private refuseOthers(value: unknown): void {
        if (this.isOfOther(value)) {
            throw new CoreError('Scripts of a site reach the account that is logged in, and no other.');
        }
    }

    private isOfOther(value: unknown): boolean {
        if (value instanceof SQLiteDB) {
            return value !== this.getSite()?.getDb();
        }
        if (value instanceof CoreSite) {
            return !!value.getId() && value !== this.getSite();
        }

        return this.namesOther(value) || (isRecord(value) && Object.values(value).some((member) => this.namesOther(member)));
    }

    private namesOther(value: unknown): boolean {
        if (typeof value !== 'string') {
            return false;
        }
        // Addresses of files may be escaped in any way.
        const text = value.replace(/%([\da-f]{2})/gi, (_match, code) => String.fromCharCode(parseInt(code, 16)));

        return this.getOtherIds().some((id) => text.includes(id));
    }
}

/** Scripts have no classes, and find there too what a class has for all: names of events, states ... */
function getConstant({ constructor }: object, key: PropertyKey): unknown {
    const value = key in Function.prototype ? undefined : (constructor as unknown as Members)[key];

    return typeof value === 'function' ? undefined : value;
}

/** Whether something belongs to the account, but has ways to others: services inside, or folders in a folder. */
function leadsOn(value: unknown): value is object {
    return value instanceof CoreSite || value instanceof SQLiteDB || (isRecord(value) && 'readEntries' in value);
}

function isRecord(value: unknown): value is Members {
    return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}
