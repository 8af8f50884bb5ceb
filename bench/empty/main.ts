import { Component, provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp } from '@ionic/angular/ion-app';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { provideIonicAngular } from '@ionic/angular/provide';

/** The least that a page of the toolkit can be: what the app's own start is measured against. */
@Component({
    selector: 'core-app-root',
    template: `
        <ion-app>
            <ion-header>
                <ion-toolbar><ion-title>Empty</ion-title></ion-toolbar>
            </ion-header>
            <ion-content><p>Nothing here.</p></ion-content>
        </ion-app>
    `,
    imports: [IonApp, IonContent, IonHeader, IonTitle, IonToolbar],
})
class EmptyPage {}

/** With `#list` or `#posts` it is a page that opens a long list. */
async function start(): Promise<void> {
    const page = location.hash ? (await import('./list')).ListRoot : EmptyPage;
    await bootstrapApplication(page, {
        providers: [provideZoneChangeDetection({ eventCoalescing: true }), provideIonicAngular({})],
    });
}

void start();
