import { defineConfig } from 'vitest/config';

// What the builder cannot be told of the tests of the app.
export default defineConfig({
    test: {
        // What the app of an ended test was in the middle of finds that its services are gone. That is how it ends. Where this is told as
        // the tests of its file end, the answer to that gets lost, which counts as one more error.
        onUnhandledError: ({ message = '' }) =>
            !/Injector has already been destroyed|Closing rpc while "onUnhandledError" was pending/.test(message),
    },
});
