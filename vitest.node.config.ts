import { defineConfig } from 'vitest/config';

// Tests of what runs in Node: the demo site and the tools.
export default defineConfig({
    test: {
        include: ['demo-site/**/*.spec.ts', 'tools/**/*.spec.ts'],
        environment: 'node',
        pool: 'threads',
        testTimeout: 60_000,
        hookTimeout: 60_000,
    },
});
