import { seedSchool } from './school/school.ts';
import { SiteState } from './state.ts';
import { Switches } from './switches.ts';

/** One running site: what it knows, and how it misbehaves. */
export class DemoSite {
    readonly switches = new Switches();
    state: SiteState;
    private readonly seed: string;

    constructor(seed: string) {
        this.seed = seed;
        this.state = this.seeded();
    }

    /** Forgets everything that was posted, and all sessions. */
    reset(): void {
        this.state = this.seeded();
        this.switches.clear();
    }

    private seeded(): SiteState {
        const state = new SiteState(this.seed);
        seedSchool(state);

        return state;
    }
}
