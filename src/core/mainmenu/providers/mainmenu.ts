import { inject, Service, signal, untracked } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreAppProvider } from '@providers/app';
import { CoreLangProvider } from '@providers/lang';
import { CoreSitesProvider } from '@providers/sites';
import { namesOfLanguage } from '@providers/utils/site-text';

import { CoreMainMenuDelegate, CoreMainMenuHandlerToDisplay } from './delegate';

export interface CoreMainMenuCustomMenuItem {
    url: string;
    /** How the item opens, in the word that the site set. */
    type: string;
    label: string;
    icon: string;
}

/** Window sides from which the tabs stand at the side. */
const TABLET_SIZE = 576;
const TABLET_HEIGHT_WITH_KEYBOARD = 200;
/** What the column of tabs leaves free above and below them. */
const COLUMN_PADDING = 24;

/** How many tabs fit, where they stand, and what the site adds to the menu. */
@Service()
export class CoreMainMenuProvider {
    /** Tabs shown where the width is not used. */
    static readonly NUM_MAIN_HANDLERS = 4;
    /** Least width, or height, of a tab in pixels. */
    static readonly ITEM_MIN_WIDTH = 72;

    private readonly appProvider = inject(CoreAppProvider);
    private readonly langProvider = inject(CoreLangProvider);
    private readonly menuDelegate = inject(CoreMainMenuDelegate);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly tablet = signal(window.innerWidth >= TABLET_SIZE && window.innerHeight >= TABLET_SIZE);

    /** How many entries stand as tabs beside the More tab. */
    getNumItems(): number {
        if (!window.innerWidth || this.isResponsiveMainMenuItemsDisabledInCurrentSite()) {
            return CoreMainMenuProvider.NUM_MAIN_HANDLERS;
        }
        const places = this.tablet()
            ? Math.floor((window.innerHeight - COLUMN_PADDING) / CoreMainMenuProvider.ITEM_MIN_WIDTH)
            : Math.min(5, Math.floor(window.innerWidth / CoreMainMenuProvider.ITEM_MIN_WIDTH));

        return Math.max(1, places - 1);
    }

    /** Where the tabs stand in the window as it is now. Ask this before the number of tabs, which follows from it. */
    getTabPlacement(): 'side' | 'bottom' {
        const { innerWidth, innerHeight } = window;
        const hasKeyboard = this.appProvider.isKeyboardVisible() || this.appProvider.isKeyboardOpening();
        const isTablet =
            innerWidth >= TABLET_SIZE &&
            (innerHeight >= TABLET_SIZE || (hasKeyboard && innerHeight >= TABLET_HEIGHT_WITH_KEYBOARD));
        this.tablet.set(isTablet);

        return isTablet ? 'side' : 'bottom';
    }

    /** The entries that stand as tabs now. */
    async getCurrentMainMenuHandlers(): Promise<CoreMainMenuHandlerToDisplay[]> {
        return untracked(() =>
            this.menuDelegate
                .getHandlers()
                .filter((handler) => !handler.onlyInMore)
                .slice(0, this.getNumItems()),
        );
    }

    /** Whether a page is the first one of a tab. */
    async isCurrentMainMenuHandler(pageName: string): Promise<boolean> {
        return (await this.getCurrentMainMenuHandlers()).some((handler) => handler.page === pageName);
    }

    isResponsiveMainMenuItemsDisabledInCurrentSite(): boolean {
        return this.sitesProvider.getCurrentSite()?.isFeatureDisabled('NoDelegate_ResponsiveMainMenuItems') ?? false;
    }

    /** The entries that the site's administrators added, in the user's language. */
    async getCustomMenuItems(siteId?: string): Promise<CoreMainMenuCustomMenuItem[]> {
        const site = await this.sitesProvider.getSite(siteId);
        const setting = site.getStoredConfig('tool_mobile_custommenuitems');
        if (typeof setting !== 'string' || !setting) {
            return [];
        }

        const items = new Map<string, { url: string; type: string; languages: Map<string, { label: string; icon: string }> }>();
        for (const line of setting.split(/\r\n|\r|\n/)) {
            const [label, url, type, language, icon] = line.split('|').map((field) => field.trim());
            if (label && url && type) {
                const key = `${url}#${type}`;
                const item = items.get(key) ?? { url, type, languages: new Map() };
                item.languages.set((language || 'none').toLowerCase(), {
                    label,
                    icon: icon || (type === 'embedded' ? 'qr-scanner' : 'link'),
                });
                items.set(key, item);
            }
        }
        if (!items.size) {
            return [];
        }

        const current = namesOfLanguage(await this.langProvider.getCurrentLanguage());
        const preferred = [
            ...current.flatMap((code) => [code, `${code}_only`]),
            'none',
            CoreConfigConstants.default_lang || 'en',
        ];

        return [...items.values()].flatMap(({ url, type, languages }) => {
            const language =
                preferred.find((name) => languages.has(name)) ?? [...languages.keys()].find((name) => !name.includes('_only'));

            return language === undefined ? [] : [{ url, type, ...languages.get(language)! }];
        });
    }
}
