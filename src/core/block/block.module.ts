import { CoreBlockDelegate } from './providers/delegate';

/** The services that scripts of sites may use. */
export const CORE_BLOCK_PROVIDERS = [CoreBlockDelegate] as const;
