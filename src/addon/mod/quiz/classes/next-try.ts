import { firstValueFrom, merge, timer } from 'rxjs';

import type { DeviceNetwork } from '@device/network';

/** Completes when the device has a connection again, or after some milliseconds. */
export async function waitForNextTry(network: DeviceNetwork, atMost: number): Promise<void> {
    await firstValueFrom(merge(network.onConnect(), timer(atMost)));
}
