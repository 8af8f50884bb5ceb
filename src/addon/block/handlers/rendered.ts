import { Injector } from '@angular/core';

import { CoreBlockPreRenderedComponent } from '@core/block/components/pre-rendered-block/pre-rendered-block';
import type { CoreBlockHandlerData, CoreCourseBlock } from '@core/block/providers/records';

import { AddonBlockDeclaredHandler } from './declared-handler';

/** Whose title stands above a block: the type's, or the one that the block was given on the site, as far as there is one. */
type TitleSource = 'type' | 'block' | 'block or type';

/** A block that is shown as the site renders it. */
class AddonBlockRenderedHandler extends AddonBlockDeclaredHandler {
    constructor(
        blockName: string,
        type: string,
        private readonly titleSource: TitleSource = 'type',
    ) {
        super(blockName, type);
    }

    override getDisplayData(_injector: Injector, { contents }: CoreCourseBlock): CoreBlockHandlerData {
        const own = this.titleSource === 'type' ? '' : (contents?.title ?? '');

        return {
            title: own || (this.titleSource === 'block' ? '' : this.pluginName),
            class: this.styleClass,
            component: CoreBlockPreRenderedComponent,
        };
    }
}

export const createRenderedHandlers = (): AddonBlockDeclaredHandler[] => [
    new AddonBlockRenderedHandler('activity_results', 'ActivityResults'),
    new AddonBlockRenderedHandler('badges', 'Badges'),
    new AddonBlockRenderedHandler('blog_menu', 'BlogMenu'),
    new AddonBlockRenderedHandler('blog_recent', 'BlogRecent'),
    new AddonBlockRenderedHandler('blog_tags', 'BlogTags'),
    new AddonBlockRenderedHandler('glossary_random', 'GlossaryRandom', 'block or type'),
    new AddonBlockRenderedHandler('html', 'Html', 'block'),
    new AddonBlockRenderedHandler('news_items', 'NewsItems'),
    new AddonBlockRenderedHandler('online_users', 'OnlineUsers'),
    new AddonBlockRenderedHandler('recent_activity', 'RecentActivity'),
    new AddonBlockRenderedHandler('rss_client', 'RssClient', 'block or type'),
    new AddonBlockRenderedHandler('tags', 'Tags'),
];
