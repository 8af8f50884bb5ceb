/** Knows whether people may write about an activity on the site. An add-on does. */
export abstract class CoreCourseBlog {
    abstract isPluginEnabled(siteId?: string): Promise<boolean>;
}
