import {
    ChangeDetectionStrategy,
    Component,
    computed,
    inject,
    Injector,
    input,
    OnInit,
    signal,
    Type,
    viewChild,
} from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NAV_PAGE } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreFeatures } from '@providers/features';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseUnsupportedModuleComponent } from '@core/course/components/unsupported-module/unsupported-module';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModuleData } from '@core/course/providers/records';

/**
 * The page of an activity: a header around the main screen that its handler names. That gets the page's parameters as inputs.
 * Each type of activity has it registered under a name of its own.
 */
@Component({
    selector: 'page-core-course-module-index',
    templateUrl: './module-index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreDynamicComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreCourseModuleIndexPage implements OnInit {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();

    protected readonly main = signal<Type<unknown> | undefined>(undefined);
    /** Whether the activity scrolls by itself, such as a list with the chosen item beside it. */
    protected readonly bringsContent = computed(() => !!(this.main() as { bringsContent?: boolean } | undefined)?.bringsContent);
    protected readonly title = computed(() => this.loadedName() || this.module().name);
    protected readonly data = computed(() => ({
        ...this.page?.params,
        module: this.module(),
        courseId: this.courseId(),
        dataRetrieved: { emit: (record?: { name?: string }) => this.loadedName.set(record?.name) },
    }));

    private readonly features = inject(CoreFeatures);
    private readonly injector = inject(Injector);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly utils = inject(CoreUtilsProvider);
    protected readonly screen = new CoreContentScreen(() => this.loadMain());
    private readonly page = inject(NAV_PAGE, { optional: true });
    private readonly component = viewChild(CoreDynamicComponent);
    /** The activity may have been renamed since its course was read. */
    private readonly loadedName = signal<string | undefined>(undefined);

    async ngOnInit(): Promise<void> {
        await this.loadMain();
    }

    @CoreReads()
    protected async loadMain(): Promise<void> {
        try {
            const main = await this.moduleDelegate.getMainComponent(this.injector, { id: this.courseId() }, this.module());
            this.main.set(main ?? CoreCourseUnsupportedModuleComponent);
        } catch (error) {
            // In a dead spot it is what draws the activity that has not come, and its address tells nobody anything.
            const reason = this.utils.isWebServiceError(error) ? error : undefined;
            this.screen.showLoadError(reason, 'core.networkerrormsg');
            if (!reason) {
                void this.features.offerServersBuild();
            }
        }
    }

    ionViewDidEnter(): void {
        this.component()?.callComponentFunction('ionViewDidEnter');
    }

    ionViewDidLeave(): void {
        this.component()?.callComponentFunction('ionViewDidLeave');
    }

    protected async refresh(): Promise<void> {
        await this.component()?.callComponentFunction('doRefresh', [undefined, undefined, true]);
    }
}
