import { Service } from '@angular/core';

/** Keeps calls from a site that would do harm there now. */
export interface CoreSiteGuard {
    /** What the names of the functions begin with that it is asked about, such as "mod_quiz_". */
    readonly functions: string;
    /**
     * Says of a call why it must wait, as the key of a text; nothing if it may go. Whoever reads meanwhile gets what is stored, however
     * old. Never fails.
     */
    getObstacle(method: string, data: Record<string, unknown>, siteId: string): Promise<string | undefined>;
}

/** Asks features about the calls to their functions, whoever makes them: screens, downloads, or scripts of sites. */
@Service()
export class CoreSiteGuards {
    private readonly guards: CoreSiteGuard[] = [];

    add(guard: CoreSiteGuard): void {
        this.guards.push(guard);
    }

    /** Nobody waits for this where no feature has a say. */
    getObstacle(method: string, data: object, siteId: string | undefined): Promise<string | undefined> | undefined {
        const guard = siteId ? this.guards.find(({ functions }) => method.startsWith(functions)) : undefined;

        return guard?.getObstacle(method, data as Record<string, unknown>, siteId!);
    }
}
