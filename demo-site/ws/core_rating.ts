/*
 * Takes ratings from teachers for items inside an activity and lists the ratings an item has. Both
 * functions find the activity through instanceid, and they leave the storing, reading and summing
 * to the ratings module. What is added here is the permission check, the range check and the
 * reply.
 */
import { SiteError } from '../errors.ts';
import { fn, int, optional, text } from '../functions.ts';
import { fullName } from '../people.ts';
import { listRatings, rate, sumUp } from '../ratings.ts';

const item = { contextlevel: text, instanceid: int, component: text, ratingarea: text, itemid: int, scaleid: int };

/**
 * Sent in place of a rating to withdraw one. It lies below zero, so the range check has to let it
 * through by name before it becomes null for rate.
 */
const UNSET = -999;

export const core_rating_add_rating = fn(
    { ...item, rating: int, rateduserid: int, aggregation: optional(int, 0) },
    (call, { instanceid, itemid, scaleid, rating, rateduserid }) => {
        const module = call.module(instanceid);
        // Only a teacher of the course may rate, and not even a teacher may give a rating to
        // themselves.
        if (!call.site.teaches(call.user, module.course) || rateduserid === call.user.id) {
            throw new SiteError('ratepermissiondenied', 'You do not have permission to rate this item');
        }
        // The scale's number doubles as its highest rating: with scaleid 5, the ratings 0 to 5
        // pass and 6 is refused.
        if (rating !== UNSET && (rating < 0 || rating > scaleid)) {
            throw new SiteError('invalidnum', 'The submitted rating is outside of the scale');
        }
        rate(call, module, itemid, rating === UNSET ? null : rating);

        return { success: true, ...sumUp(call.site, module, itemid), itemid, warnings: [] };
    },
);

export const core_rating_get_item_ratings = fn(
    { ...item, sort: optional(text, 'timemodified') },
    (call, { instanceid, itemid }) => ({
        ratings: listRatings(call, call.module(instanceid), itemid).map(([id, { value, time }]) => {
            const user = call.site.users.get(id)!;

            // The id joins item and user, so user 3 on item 7 gives 7003. It stays unique while
            // user ids are below 1000.
            return {
                id: itemid * 1000 + id,
                userid: id,
                userpictureurl: call.userPicture(user),
                userfullname: fullName(user),
                rating: String(value),
                timemodified: time,
            };
        }),
        warnings: [],
    }),
);
