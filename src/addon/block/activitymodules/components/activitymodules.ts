import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreSitesProvider } from '@providers/sites';
import { CoreConstants } from '@singletons/constants';

/** A kind of activity that the course holds. */
interface Entry {
    icon: string;
    name: string;
    /** The type, or "resources" for all that there is to read. */
    modName: string;
}

const RESOURCES = 'resources';

/** The kinds of activities of a course. Each opens the list of all of its kind. */
@Component({
    selector: 'addon-block-activitymodules',
    template: `
        <h2 class="core-block-title">{{ title() | translate }}</h2>
        <core-loading [hideUntil]="loaded()">
            @if (screen.loadError()) {
                <core-load-error [message]="screen.loadError()" inline (retry)="$event(refreshContent())" />
            }
            @for (entry of entries(); track entry.modName) {
                <ion-item button [detail]="false" lines="none" (click)="open(entry)">
                    <img slot="start" core-external-content [src]="entry.icon" alt="" width="24" height="24" />
                    <ion-label class="ion-text-wrap">{{ entry.name }}</ion-label>
                </ion-item>
            }
        </core-loading>
    `,
    styles: `
        :host {
            display: block;
            max-width: calc(var(--core-page-width) + 2 * var(--core-space-4));
            margin-inline: auto;
        }

        img {
            margin-inline-end: var(--core-space-3);
            object-fit: contain;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective, CoreLoadErrorComponent, CoreLoadingComponent, IonItem, IonLabel, TranslatePipe],
})
export class AddonBlockActivityModulesComponent extends CoreBlockBaseComponent {
    protected readonly entries = signal<Entry[]>([]);

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly getNav = injectOpeningNav();
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);

    constructor() {
        super('AddonBlockActivityModulesComponent');
        this.fetchContentDefaultError = 'Error getting activity modules data.';
    }

    override invalidateContent(): Promise<void> {
        return this.courseProvider.invalidateSections(this.getCourseId());
    }

    protected override showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, this.entries().length > 0);
    }

    protected override async fetchContent(): Promise<void> {
        const sections = await this.courseProvider.getSections(this.getCourseId(), false, true);
        const entries = new Map<string, Entry>();
        const seen = new Set<string>();
        for (const module of sections.flatMap(({ modules }) => modules ?? [])) {
            const { modname, modplural, modicon } = module;
            if (seen.has(modname) || module.uservisible === false || !this.courseProvider.moduleHasView(module)) {
                continue;
            }
            seen.add(modname);
            if (this.isResource(modname)) {
                entries.set(RESOURCES, {
                    icon: this.courseProvider.getModuleIconSrc('page'),
                    name: this.translate.instant('core.resources'),
                    modName: RESOURCES,
                });
            } else if (modplural) {
                const icon = this.moduleDelegate.getModuleIconSrc(modname, modicon);
                entries.set(modname, { icon, name: modplural, modName: modname });
            }
        }
        this.screen.loadError.set('');
        this.entries.set([...entries.values()].sort((one, other) => (one.name < other.name ? -1 : 1)));
    }

    protected open({ name, modName }: Entry): void {
        void this.getNav()?.push('CoreCourseListModTypePage', { title: name, courseId: this.getCourseId(), modName });
    }

    private isResource(modname: string): boolean {
        const { FEATURE_MOD_ARCHETYPE, MOD_ARCHETYPE_OTHER, MOD_ARCHETYPE_RESOURCE } = CoreConstants;

        return (
            this.moduleDelegate.supportsFeature<unknown>(modname, FEATURE_MOD_ARCHETYPE, MOD_ARCHETYPE_OTHER) ===
            MOD_ARCHETYPE_RESOURCE
        );
    }

    private getCourseId(): number {
        const instanceId = this.contextLevel() === 'course' ? this.instanceId() : undefined;

        return instanceId ?? this.sites.getCurrentSite()?.getSiteHomeId() ?? 1;
    }
}
