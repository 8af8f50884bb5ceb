/** Shows the tooltips that texts of a site hold. */
export abstract class CoreTooltips {
    /** @param event The tap on the element that the tooltip belongs to. */
    abstract show(event: Event, content: string, isHtml: boolean): Promise<void>;
}
