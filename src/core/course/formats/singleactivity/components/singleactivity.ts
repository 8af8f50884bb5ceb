import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    Injector,
    input,
    output,
    signal,
    Type,
    untracked,
    viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { readFlag } from '@singletons/flag';

import { CoreCourseUnsupportedModuleComponent } from '../../../components/unsupported-module/unsupported-module';
import { CoreCourseModuleDelegate } from '../../../providers/module-delegate';
import type { CoreCourseModuleCompletionData, CoreCourseModuleData, CoreCourseSection } from '../../../providers/records';

/** Shows the main screen of the first activity of a course. */
@Component({
    selector: 'core-course-format-single-activity',
    template: `
        <core-dynamic-component [component]="componentClass()" [data]="data()">
            @if (lockedModule(); as module) {
                <core-empty-box icon="lock-closed" [message]="module.availabilityinfo ? '' : ('core.notavailable' | translate)">
                    @if (module.availabilityinfo) {
                        <core-format-text
                            [text]="module.availabilityinfo"
                            contextLevel="module"
                            [contextInstanceId]="module.id"
                            [courseId]="course()?.id"
                        />
                    }
                </core-empty-box>
            }
        </core-dynamic-component>
    `,
    styles: `
        core-empty-box core-format-text {
            padding-top: var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreDynamicComponent, CoreEmptyBoxComponent, CoreFormatTextDirective, TranslatePipe],
})
export class CoreCourseFormatSingleActivityComponent {
    readonly course = input<CoreCoursesAnyCourse>();
    readonly sections = input<CoreCourseSection[]>([]);
    // Given to every component of a format, and of no use here.
    readonly downloadEnabled = input(false, { transform: readFlag });
    readonly initialSectionId = input<number>();
    readonly initialSectionNumber = input<number>();
    readonly moduleId = input<number>();
    readonly completionChanged = output<CoreCourseModuleCompletionData>();

    private readonly module = computed(() => this.sections()[0]?.modules?.[0]);
    protected readonly lockedModule = computed(() => (this.module()?.uservisible === false ? this.module() : undefined));
    protected readonly componentClass = signal<Type<unknown> | undefined>(undefined);
    protected readonly data = signal<{ courseId?: number; module?: CoreCourseModuleData }>({});

    private readonly injector = inject(Injector);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly dynamicComponent = viewChild.required(CoreDynamicComponent);
    private lastChoice = 0;

    constructor() {
        effect(() => {
            const [course, module] = [this.course(), this.module()];
            untracked(() => void this.showModule(course, module));
        });
    }

    async doRefresh(refresher?: { complete(): unknown }, done?: () => void, afterCompletionChange?: boolean): Promise<void> {
        // Nothing here shows how far a user is.
        if (!afterCompletionChange) {
            await this.dynamicComponent().callComponentFunction('doRefresh', [refresher, done]);
        }
    }

    ionViewDidEnter(): void {
        this.dynamicComponent().callComponentFunction('ionViewDidEnter');
    }

    ionViewDidLeave(): void {
        this.dynamicComponent().callComponentFunction('ionViewDidLeave');
    }

    /** A teacher may replace the activity by one of another type, whose screen comes together with it. */
    private async showModule(course?: CoreCoursesAnyCourse, module?: CoreCourseModuleData): Promise<void> {
        const choice = ++this.lastChoice;
        let component: Type<unknown> | undefined;
        if (course && module && module.uservisible !== false) {
            try {
                component =
                    (await this.moduleDelegate.getMainComponent(this.injector, course, module)) ??
                    CoreCourseUnsupportedModuleComponent;
            } catch {
                // Without its screen the activity leaves its place empty.
            }
        }
        if (choice === this.lastChoice) {
            this.componentClass.set(component);
            this.data.set({ courseId: course?.id, module });
        }
    }
}
