import { CoreBlockDelegate } from './providers/delegate';

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_BLOCK_PROVIDERS = [CoreBlockDelegate] as const;
