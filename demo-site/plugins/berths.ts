// A plug-in that puts the app's own parts of a page into its templates: a list with its items beside it, tabs, a hidden code.
import { type SitePlugin, template } from '../plugins.ts';

/**
 * The ids travel to the app with the list and come back as the argument `berth`, so both methods
 * below must read this same array.
 */
const berths = [
    { id: 'north', name: 'North pier', boat: 'Tern' },
    { id: 'south', name: 'South pier', boat: 'Petrel' },
];

/**
 * The handler names `list` as the method to start with; `berth` is reached from the script of that
 * screen. The title is a key of `lang`, not a text.
 */
const plugin: SitePlugin = {
    component: 'local_berths',
    addon: 'local_berths',
    handlers: {
        berths: {
            delegate: 'CoreMainMenuDelegate',
            method: 'list',
            displaydata: { title: 'pluginname', icon: 'boat' },
            priority: 2,
        },
    },
    lang: { en: { pluginname: 'Berths' } },
    methods: {
        // The values of `otherdata` are strings, so the array goes out as JSON, and the template
        // loops over it as a list again. A tap calls `open`, which keeps the id in `shown`, so
        // that `aria-current` marks the item, and then pushes the screen of `berth` into the split
        // view.
        list: () => ({
            templates: template(`
<core-split-view #view>
    <ion-content>
        <p class="ion-padding">{{ view.isOn() ? 'Side by side' : 'One by one' }}</p>
        <ion-list>
            <ion-item *ngFor="let berth of CONTENT_OTHERDATA.berths" button (click)="open(view, berth)"
                [attr.aria-current]="berth.id === shown"><ion-label>{{ berth.name }}</ion-label></ion-item>
        </ion-list>
    </ion-content>
</core-split-view>`),
            otherdata: { berths: JSON.stringify(berths) },
            javascript: `
this.open = (view, berth) => {
    this.shown = berth.id;
    view.push('CoreSitePluginsPluginPage', { title: berth.name, component: 'local_berths', method: 'berth', args: { berth: berth.id } });
};`,
        }),
        // Expects an id from `berths` and throws on another; `south` gives the Petrel.
        // `tabs.selected` counts from 0, hence the `+ 1`: the gate is tab 2 of 2, and its button
        // leads back to tab 0, the boat.
        berth: (_call, { berth }) => ({
            templates: template(`
<p class="ion-padding">{{ tabs.getSelected()?.title }} is tab {{ tabs.selected + 1 }} of {{ tabs.tabs.length }}</p>
<core-tabs #tabs parentScrollable="true">
    <core-tab title="Boat"><ng-template><p class="ion-padding">{{ CONTENT_OTHERDATA.boat }} lies here</p></ng-template></core-tab>
    <core-tab title="Gate">
        <ng-template>
            <ion-item>
                <core-show-password name="code">
                    <ion-input type="password" name="code" label="Code of the gate" labelPlacement="stacked" [(ngModel)]="code"></ion-input>
                </core-show-password>
            </ion-item>
            <ion-button (click)="tabs.selectTab(0)">To the boat</ion-button>
        </ng-template>
    </core-tab>
</core-tabs>`),
            otherdata: { boat: berths.find(({ id }) => id === berth)!.boat },
        }),
    },
};

/**
 * `collectPlugins` reads the export of this name from each file and joins the arrays, so even a
 * single plug-in comes in a list.
 */
export const plugins = [plugin];
