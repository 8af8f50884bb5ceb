import { defineConfig } from 'vitest/config';

// What the builder cannot be told of the tests of the app.
export default defineConfig({
    test: {
        // What the app of an ended test was in the middle of finds that its services are gone. That is how it ends.
        onUnhandledError: ({ message }) => !message?.includes('Injector has already been destroyed'),
    },
});
