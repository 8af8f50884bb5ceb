/*
 * Shows a plain Ionic list of 1,000 rows, reached by a tap on a button. `ListRoot` gives the
 * navigation its first page and passes the navigation itself along as a parameter. The opener
 * needs it to push the list, which is built at that moment. The hash of the address decides what
 * the rows say.
 */
import { ChangeDetectionStrategy, Component, Type } from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNav } from '@ionic/angular/ion-nav';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { postText } from '../post-text';

/** The list that long lists of the app are measured against. */
@Component({
    selector: 'core-list-page',
    template: `
        <ion-header>
            <ion-toolbar><ion-title>List</ion-title></ion-toolbar>
        </ion-header>
        <ion-content>
            <ion-list>
                @for (row of rows; track row) {
                    <ion-item button>
                        <ion-label class="ion-text-wrap">{{ row }}</ion-label>
                    </ion-item>
                }
            </ion-list>
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonContent, IonHeader, IonItem, IonLabel, IonList, IonTitle, IonToolbar],
})
class ListPage {
    /**
     * Read once, when the page is made, so a new hash needs a new page. With `#posts` the rows
     * hold `postText(0)` to `postText(999)`, with any other hash `Activity 1` to `Activity 1000`.
     * The template tracks rows by their text, so the texts should differ from each other.
     */
    protected readonly rows = Array.from({ length: 1000 }, (_, index) =>
        location.hash === '#posts' ? postText(index) : `Activity ${index + 1}`,
    );
}

/** Opens the list as a page of its own, in the toolkit's usual way. */
@Component({
    selector: 'core-list-opener',
    template: `
        <ion-header>
            <ion-toolbar><ion-title>Start</ion-title></ion-toolbar>
        </ion-header>
        <ion-content><ion-button (click)="nav.push(list)">Open</ion-button></ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, IonContent, IonHeader, IonTitle, IonToolbar],
})
class OpenerPage {
    protected readonly list: Type<unknown> = ListPage;
    /**
     * Filled from `rootParams` of the root's template, not injected: the name here has to match
     * the key there.
     */
    nav!: IonNav;
}

@Component({
    selector: 'core-app-root',
    template: '<ion-app><ion-nav #nav [root]="opener" [rootParams]="{ nav }" /></ion-app>',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonApp, IonNav],
})
export class ListRoot {
    /**
     * A template reaches just the members of its component, so the class is handed over through a
     * field.
     */
    protected readonly opener: Type<unknown> = OpenerPage;
}
