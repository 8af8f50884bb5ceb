// A plug-in whose screens are more than lists: forms, screens that lead on, a script that takes part in the life of its page.
import { type SitePlugin, template } from '../plugins.ts';

/**
 * The list screen gets the whole array, prices as numbers: its template formats 3.2 as 3.20. The
 * ids are what the select offers and what the dish screen is asked for.
 */
const dishes = [
    { id: 'soup', name: 'Fish soup', price: 3.2, from: ['Gull Point', 'Old Quay'] },
    { id: 'pie', name: 'Leek pie', price: 4.5, from: ['The school garden'] },
];

/**
 * Two entries of the main menu, each with a first method of its own. The other methods are reached
 * from buttons and items in the templates. In `lang`, `{$a}` is a gap that the template fills:
 * with two orders the text reads `2 ordered so far`.
 */
const canteen: SitePlugin = {
    component: 'local_canteen',
    addon: 'local_canteen',
    handlers: {
        canteen: {
            delegate: 'CoreMainMenuDelegate',
            method: 'mobile_menu_view',
            displaydata: { title: 'pluginname', icon: 'restaurant' },
            priority: 10,
        },
        canteenboard: {
            delegate: 'CoreMainMenuDelegate',
            method: 'mobile_board_view',
            displaydata: { title: 'board', icon: 'easel' },
            priority: 5,
        },
    },
    lang: {
        en: {
            pluginname: 'Canteen',
            board: 'Notices of the cook',
            order: 'Order',
            ordered: 'Ordered.',
            wish: 'A wish for the cook',
            orders: '{$a} ordered so far',
            leave: 'Leave without ordering?',
        },
    },
    methods: {
        // An item hands its dish on twice: the id in `args` for the method on the site, the whole
        // object in `jsData` for the next template. The order button stays disabled until a dish
        // is chosen, and its preSets keep the order out of the cache. In the script `that` holds
        // the page, since `this` is another thing inside `load`. If loading fails, `orders` stays
        // undefined and its line is hidden, while an empty list still shows 0. Leaving is free
        // without a wish; with one, the answer is the promise of the confirmation.
        mobile_menu_view: () => ({
            templates: template(`
<p class="ion-padding">{{ greeting }}</p>
<ion-list>
    <ion-item *ngFor="let dish of CONTENT_OTHERDATA.dishes" button core-site-plugins-new-content method="mobile_dish_view"
        [title]="dish.name" [args]="{ dish: dish.id }" [jsData]="{ dish: dish }">
        <ion-label><h2>{{ dish.name }}</h2><p>{{ dish.price | number: '1.2-2' }} €</p></ion-label>
    </ion-item>
</ion-list>
<form name="canteen-order" class="ion-padding">
    <ion-item>
        <ion-select name="dish" label="Dish" interface="popover" [(ngModel)]="dish">
            <ion-select-option *ngFor="let dish of CONTENT_OTHERDATA.dishes" [value]="dish.id">{{ dish.name }}</ion-select-option>
        </ion-select>
    </ion-item>
    <ion-item>
        <ion-input name="wish" [label]="'plugin.local_canteen.wish' | translate" [(ngModel)]="wish"></ion-input>
    </ion-item>
    <ion-button expand="block" [disabled]="!dish" core-site-plugins-call-ws name="local_canteen_order" form="canteen-order"
        [params]="{ wish: '' }" [preSets]="{ getFromCache: 0, saveToCache: 0 }" confirmMessage
        [successMessage]="'plugin.local_canteen.ordered' | translate" refreshOnSuccess="true">{{ 'plugin.local_canteen.order' | translate }}</ion-button>
</form>
<p class="ion-padding" *ngIf="orders">{{ 'plugin.local_canteen.orders' | translate: { $a: orders.length } }}</p>`),
            javascript: `
var that = this;
this.greeting = 'Hello ' + this.CoreSitesProvider.getCurrentSite().getInfo().firstname;
async function load() {
    var answer = await that.CoreSitePluginsProvider.callWS('local_canteen_get_orders', {}, { getFromCache: 0, saveToCache: 0 });
    that.orders = answer.orders;
}
load().catch(function() {});
this.ionViewCanLeave = function() {
    if (!that.wish) {
        return true;
    }
    return that.CoreDomUtilsProvider.showConfirm(that.TranslateService.instant('plugin.local_canteen.leave'));
};`,
            otherdata: { dishes: JSON.stringify(dishes) },
        }),
        // The name in the heading comes from the `jsData` of the list, but the places are looked
        // up here by the id: `soup` gives Gull Point and Old Quay. An id that is not in `dishes`
        // throws. The button orders first and then shows `mobile_thanks_view` on the same page,
        // again without the cache.
        mobile_dish_view: (_call, { dish }) => ({
            templates: template(`
<h2 class="ion-padding">{{ dish.name }}</h2>
<ion-item *ngFor="let place of CONTENT_OTHERDATA.from"><ion-label>From {{ place }}</ion-label></ion-item>
<ion-button core-site-plugins-call-ws-new-content name="local_canteen_order" [params]="{ dish: dish.id }" method="mobile_thanks_view"
    [preSets]="{ getFromCache: 0, saveToCache: 0 }" samePage="true">{{ 'plugin.local_canteen.order' | translate }}</ion-button>`),
            otherdata: { from: JSON.stringify(dishes.find(({ id }) => id === dish)!.from) },
        }),
        // Passes the `number` among its arguments on to the template as it came; nothing is looked
        // up or counted here.
        mobile_thanks_view: (_call, { number }) => ({
            templates: template(`<p class="ion-padding">Your number is {{ CONTENT_OTHERDATA.number }}.</p>`),
            otherdata: { number },
        }),
        // Its author has not tried this on the app.
        mobile_board_view: () => ({
            templates: template(`<p><ion-icon name="md-hand"></ion-icon> {{ notice.text }}</p><p>Wash your hands</p>
<ion-button core-site-plugins-new-content method="mobile_mistake_view" samePage="true">What is this?</ion-button>`),
        }),
        mobile_mistake_view: () => ({ templates: template(`<p>{{ what is this }}</p>`) }),
    },
};

/**
 * The name of this export is fixed, because `collectPlugins` takes it out of the module by that
 * name.
 */
export const plugins = [canteen];
