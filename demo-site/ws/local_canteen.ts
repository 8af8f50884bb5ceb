import { fn, optional, text } from '../functions.ts';
import type { SiteState } from '../state.ts';

// The orders of the school's canteen. Apps hear of them only through its plug-in.

const allOrders = (site: SiteState) => site.store('local_canteen', () => [] as { userid: number; dish: string; wish: string }[]);

export const local_canteen_get_orders = fn({}, ({ site, user }) => ({
    orders: allOrders(site)
        .filter(({ userid }) => userid === user.id)
        .map(({ dish, wish }) => ({ dish, wish })),
}));

export const local_canteen_order = fn({ dish: text, wish: optional(text, '') }, ({ site, user }, { dish, wish }) => {
    allOrders(site).push({ userid: user.id, dish, wish });

    return { dish, number: allOrders(site).length };
});
