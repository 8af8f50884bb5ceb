import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreFileComponent } from '@components/file/file';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef } from '@navigation/modals';
import { CoreContentScreen, CoreReads } from '@navigation/screen';

import { isSet } from '../../classes/flag';
import { AddonModLessonProvider } from '../../providers/lesson';
import type { AddonModLessonLessonRecord, AddonModLessonPageListEntry } from '../../providers/records';

/** The file of a lesson, and its pages. Closes with the id of the page that the user chose. */
@Component({
    selector: 'page-addon-mod-lesson-menu-modal',
    template: `
        <core-header closable [heading]="lesson().name" (closed)="modal.dismiss()" />
        <ion-content class="addon-mod_lesson-menu-modal">
            @if (lesson().mediafiles?.[0]; as file) {
                <h2>{{ 'addon.mod_lesson.linkedmedia' | translate }}</h2>
                <core-file [file]="file" [component]="component" [componentId]="lesson().coursemodule" />
            }
            @if (load(); as load) {
                <h2>{{ 'addon.mod_lesson.lessonmenu' | translate }}</h2>
                <core-loading [hideUntil]="loaded()">
                    @if (screen.loadError(); as error) {
                        <core-load-error inline [message]="error" (retry)="$event(read())" />
                    }
                    <ion-list>
                        @for (page of pages(); track page.id) {
                            <ion-item
                                button
                                [class.addon-mod_lesson-selected]="page.id === current()"
                                [attr.aria-current]="page.id === current() ? 'page' : null"
                                (click)="modal.dismiss(page.id)"
                            >
                                <ion-label class="ion-text-wrap">
                                    <core-format-text
                                        [text]="page.title"
                                        contextLevel="module"
                                        [contextInstanceId]="lesson().coursemodule"
                                        [courseId]="courseId()"
                                    />
                                </ion-label>
                            </ion-item>
                        }
                    </ion-list>
                </core-loading>
            }
        </ion-content>
    `,
    styles: `
        h2 {
            margin: var(--core-space-6) var(--core-space-4) var(--core-space-2);
            font-size: 1.125rem;
            font-weight: 650;
        }

        .addon-mod_lesson-selected {
            font-weight: 650;
            box-shadow: inset 3px 0 0 var(--core-selected);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreFileComponent,
        CoreFormatTextDirective,
        CoreHeaderComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModLessonMenuModalPage implements OnInit {
    readonly lesson = input.required<AddonModLessonLessonRecord>();
    readonly courseId = input.required<number>();
    /** The page on screen; none at the end of the lesson. */
    readonly current = input<number>();
    /** Reads the pages, if the lesson has a menu. */
    readonly load = input<() => Promise<AddonModLessonPageListEntry[]>>();

    readonly modal = inject<CoreModalRef<number>>(CoreModalRef);

    protected readonly component = AddonModLessonProvider.COMPONENT;
    protected readonly loaded = signal(false);
    protected readonly screen = new CoreContentScreen(() => this.read());
    private readonly entries = signal<AddonModLessonPageListEntry[]>([]);
    protected readonly pages = computed(() =>
        this.entries()
            .map(({ page }) => page)
            .filter(({ display, displayinmenublock }) => isSet(display) && isSet(displayinmenublock)),
    );

    ngOnInit(): void {
        void this.read();
    }

    @CoreReads()
    protected async read(): Promise<void> {
        try {
            this.entries.set((await this.load()?.()) ?? []);
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'Error loading menu.');
        } finally {
            this.loaded.set(true);
        }
    }
}
