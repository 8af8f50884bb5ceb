import type { Exchange } from './exchange.ts';
import type { DemoSite } from './site.ts';

/** What tests may do to a running site. Over HTTP each is a POST to `/__control/NAME` with a JSON list of its arguments. */
export class Control {
    private readonly site: DemoSite;

    constructor(site: DemoSite) {
        this.site = site;
    }

    /** Starts afresh: people, courses, sessions, switches. */
    reset(): void {
        this.site.reset();
    }

    async answer(exchange: Exchange): Promise<void> {
        exchange.json({});
    }
}
