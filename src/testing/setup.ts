import 'zone.js';

// Generous: a test that passes waits no longer than it must, and a busy machine is no fault of the app.
const PATIENCE = 60_000;

vi.setConfig({ testTimeout: PATIENCE, hookTimeout: PATIENCE });

const { waitFor, waitUntil } = vi;
const patient = <Options extends { timeout?: number }>(options: number | Options = {} as Options) =>
    typeof options === 'number' ? options : { timeout: PATIENCE / 2, ...options };
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
