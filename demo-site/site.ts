import { type Habit, takeHabits } from './habits.ts';
import { seedSchool } from './school/school.ts';
import { hour, setLead, SiteState } from './state.ts';
import { Switches } from './switches.ts';

/** One running site: what it knows, and how it misbehaves. */
export class DemoSite {
    readonly switches = new Switches();
    /** Where the site is, without a slash at its end. */
    url = '';
    state: SiteState;
    private readonly seed: string;
    private readonly keepsLogins: boolean;
    private readonly habits: readonly Habit[];

    constructor(seed: string, keepsLogins = false, habits: readonly Habit[] = []) {
        this.seed = seed;
        this.keepsLogins = keepsLogins;
        this.habits = habits;
        this.state = this.seeded();
    }

    /** Forgets everything that was posted, and all sessions. */
    reset(): void {
        this.state = this.seeded();
        this.switches.clear();
    }

    private seeded(): SiteState {
        setLead(this.habits.includes('ahead') ? hour : 0);
        const state = new SiteState(this.seed);
        seedSchool(state);
        takeHabits(state, this.habits);
        if (this.keepsLogins) {
            // Their tokens are the same as before the restart.
            for (const user of state.users.values()) {
                state.openSession(user.id, 'brelvo_mobile_app');
            }
        }

        return state;
    }
}
