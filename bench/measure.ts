import type { Page } from 'playwright-core';

/** One measurement of the app, and one of what it is compared with, taken right after each other. In milliseconds. */
export interface Sample {
    app: number;
    baseline: number;
}

export interface Measure {
    name: string;
    baseline: string;
    /** How many times the baseline the app may take. Without it the measure is only printed. */
    limit?: number;
    samples: Sample[];
}

/** What a benchmark gets: the built app, open in a browser with storage as people have it. */
export interface BenchContext {
    page: Page;
    url: string;
    runs: number;
}

export type Benchmark = (context: BenchContext) => Promise<Measure[]>;
