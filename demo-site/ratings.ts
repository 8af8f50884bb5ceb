// How people rate what others made in activities: kept here for all kinds of them.
import type { Call } from './call.ts';
import { now, type Module, type SiteState } from './state.ts';

interface Rating {
    value: number;
    time: number;
}

export interface RatedItem {
    id: number;
    /** Who made it. */
    user: number;
}

export interface RatingSettings {
    /** How ratings are summed up: 1 average, 2 count, 3 maximum, 4 minimum, 5 sum. */
    assessed?: number;
    /** The highest number of points, which names the scale too. */
    scale?: number;
}

/** Of each item, by the people who gave them. */
const ratingsOf = (site: SiteState, module: Module, item: number): Map<number, Rating> => {
    const all = site.store('core_rating', () => new Map<string, Map<number, Rating>>());
    const key = `${module.id}:${item}`;
    const known = all.get(key) ?? new Map<number, Rating>();
    all.set(key, known);

    return known;
};

const aggregate = (method: number, values: number[]): number => {
    const sum = values.reduce((total, value) => total + value, 0);

    return [0, sum / values.length, values.length, Math.max(...values), Math.min(...values), sum][method] ?? 0;
};

export function sumUp(site: SiteState, module: Module, item: number): { aggregate: string; count: number } {
    const values = [...ratingsOf(site, module, item).values()].map(({ value }) => value);
    const total = aggregate(Number(module.settings['assessed'] ?? 0), values);

    return { aggregate: values.length ? String(Math.round(total * 100) / 100) : '', count: values.length };
}

/** Only teachers rate, and nobody their own work. */
export const canRate = (call: Call, module: Module, item: RatedItem): boolean =>
    call.site.teaches(call.user, module.course) && item.user !== call.user.id;

export function rate(call: Call, module: Module, item: number, value: number | null): void {
    const ratings = ratingsOf(call.site, module, item);
    if (value === null) {
        ratings.delete(call.user.id);
    } else {
        ratings.set(call.user.id, { value, time: now() });
    }
}

export const listRatings = (call: Call, module: Module, item: number) => [...ratingsOf(call.site, module, item)];

/** What an activity's answer says of the ratings of its items. */
export function ratingInfo(call: Call, module: Module, component: string, ratingarea: string, items: RatedItem[]): object {
    const { assessed = 0, scale = 0 } = module.settings as RatingSettings;
    const teaches = call.site.teaches(call.user, module.course);

    return {
        contextid: module.id,
        component,
        ratingarea,
        canviewall: teaches || null,
        canviewany: teaches || null,
        scales: assessed ? [{ id: scale, name: `${scale} points`, max: scale, isnumeric: true }] : [],
        ratings: assessed
            ? items.map((item) => {
                  const sum = sumUp(call.site, module, item.id);

                  return {
                      itemid: item.id,
                      scaleid: scale,
                      userid: call.user.id,
                      aggregate: sum.count ? Number(sum.aggregate) : null,
                      aggregatestr: sum.aggregate,
                      aggregatelabel: '',
                      count: sum.count,
                      rating: ratingsOf(call.site, module, item.id).get(call.user.id)?.value ?? null,
                      canrate: canRate(call, module, item),
                      canviewaggregate: teaches || item.user === call.user.id,
                  };
              })
            : [],
    };
}
