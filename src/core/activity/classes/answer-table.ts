import { CoreSiteSchema } from '@classes/schemas';
import { CoreOfflineColumn, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';

/** The user's answer to an activity: its own columns, the id of the activity, and what all answers say. */
export type CoreCourseAnswerRow<IdColumn extends string, Content extends object> = Content & {
    [column in IdColumn]: number;
} & {
    /** Of the activity, to speak of it should the site refuse the answer. */
    name: string;
    courseid: number;
    userid: number;
    /** Milliseconds. */
    timecreated: number;
};

/** Answers that wait to be sent, one for each activity and user: a new one takes the place of the one before. */
export class CoreCourseAnswerTable<IdColumn extends string, Content extends object> extends CoreOfflineTable<
    CoreCourseAnswerRow<IdColumn, Content>
> {
    /**
     * @param idColumn Holds the id of the activity, such as "choiceid".
     * @param content The columns of the answer itself.
     */
    constructor(
        name: string,
        private readonly idColumn: IdColumn,
        content: { [Name in keyof Content]: CoreOfflineColumn<Content[Name]> },
        schema?: Pick<CoreSiteSchema, 'name' | 'version' | 'migrate'>,
    ) {
        const columns = { [idColumn]: integer, name: text, courseid: integer, userid: integer, ...content, timecreated: integer };
        super(
            name,
            columns as unknown as {
                [Name in keyof CoreCourseAnswerRow<IdColumn, Content>]: CoreOfflineColumn<
                    CoreCourseAnswerRow<IdColumn, Content>[Name]
                >;
            },
            [idColumn, 'userid'],
            schema,
        );
    }

    /** An answer given now, not stored yet. */
    async create(
        activityId: number,
        name: string,
        courseId: number,
        content: Content,
        siteId?: string,
        userId?: number,
    ): Promise<CoreCourseAnswerRow<IdColumn, Content>> {
        const key = await this.getOwnKey(activityId, siteId, userId);

        return { ...content, ...key, name, courseid: courseId, timecreated: Date.now() } as CoreCourseAnswerRow<
            IdColumn,
            Content
        >;
    }

    /** What tells the answer of a user, by default the account's, from all others. */
    async getOwnKey(
        activityId: number,
        siteId?: string,
        userId?: number,
    ): Promise<Partial<CoreCourseAnswerRow<IdColumn, Content>>> {
        const userid = userId ?? (await this.sites.getSite(siteId)).getUserId();

        return { [this.idColumn]: activityId, userid } as Partial<CoreCourseAnswerRow<IdColumn, Content>>;
    }
}
