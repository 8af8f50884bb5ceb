import { Type } from '@angular/core';

/** What a template is bound to, and its script is run with. */
export type Instance = Record<string, unknown>;

/** The framework takes these from the class, and scripts set them on the instance. */
const HOOKS = ['ngAfterContentInit', 'ngAfterViewInit', 'ngOnDestroy'];

/**
 * Has the framework call the hooks that a script sets. The script itself runs in the first one.
 *
 * @param report Told of hooks that fail. The framework would leave the page around them half made, or half taken away.
 */
export function addHooks(type: Type<object>, initialise: (instance: Instance) => void, report: (error: unknown) => void): void {
    type.prototype.ngOnInit = function (this: Instance) {
        initialise(this);
    };
    for (const name of HOOKS) {
        type.prototype[name] = function (this: Instance) {
            const own = Object.hasOwn(this, name) ? this[name] : undefined;
            try {
                if (typeof own === 'function') {
                    own.call(this);
                }
            } catch (error) {
                report(error);
            }
        };
    }
}
