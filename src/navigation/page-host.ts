import {
    ComponentRef,
    createComponent,
    EnvironmentInjector,
    ErrorHandler,
    Injector,
    reflectComponentType,
    Type,
} from '@angular/core';

import { isFirstVisit, nextStep } from '@singletons/idle';

import { CoreDrawnPages } from './drawn-pages';

const lifecycleEvents = [
    'ionViewWillEnter',
    'ionViewDidEnter',
    'ionViewWillLeave',
    'ionViewDidLeave',
    'ionViewWillUnload',
] as const;

/** A new user's first page is made, drawn and put on screen in a step each, since that takes a slow phone a while. */
let mustStep = isFirstVisit;

/** What a page may have besides its template. */
export interface CorePageHooks {
    ionViewWillEnter?(): void;
    ionViewDidEnter?(): void;
    ionViewWillLeave?(): void;
    ionViewDidLeave?(): void;
    ionViewWillUnload?(): void;
    /**
     * Asked before every way out of the page. False, or a failure, keeps the user on it.
     *
     * @param isCovered Whether the page stays below another one, as it is. People may only look something up, so nobody is asked then about
     *     what is kept in drafts.
     */
    ionViewCanLeave?(isCovered: boolean): boolean | void | Promise<boolean | void>;
    /** Whether anything on it would be lost now. Without this, a page that may refuse to be left is taken to hold something. */
    hasBegun?(): boolean | Promise<boolean>;
}

/** Makes pages for the toolkit's containers (stacks, modals, popovers) and keeps hold of what it made. */
export class CorePageHost {
    private readonly pages = new Map<HTMLElement, ComponentRef<CorePageHooks>>();

    constructor(private readonly environmentInjector: EnvironmentInjector) {}

    async attach(
        container: HTMLElement,
        component: Type<unknown>,
        params: Record<string, unknown>,
        injector: Injector,
        cssClasses: string[] = [],
    ): Promise<HTMLElement> {
        const page = createComponent(component as Type<CorePageHooks>, {
            environmentInjector: this.environmentInjector,
            elementInjector: injector,
        });
        const element: HTMLElement = page.location.nativeElement;
        setInputs(page, params);
        element.classList.add(...cssClasses);
        for (const name of lifecycleEvents) {
            element.addEventListener(name, (event) => {
                if (event.target === element) {
                    page.instance[name]?.();
                    page.changeDetectorRef.markForCheck();
                }
            });
        }

        this.pages.set(element, page);
        if (mustStep) {
            mustStep = false;
            await nextStep();
            this.draw(page);
            await nextStep();
            container.appendChild(element);
        } else {
            // The toolkit's elements read their attributes, such as labels, as soon as this turn ends: by then they must be drawn.
            container.appendChild(element);
            this.draw(page);
        }

        return element;
    }

    setInputs(element: HTMLElement | undefined, params: Record<string, unknown>): void {
        const page = element && this.pages.get(element);
        if (page) {
            setInputs(page, params);
        }
    }

    detach(element: HTMLElement): void {
        this.pages.get(element)?.destroy();
        this.pages.delete(element);
    }

    instanceOf(element: HTMLElement | undefined): CorePageHooks | undefined {
        return element && this.pages.get(element)?.instance;
    }

    destroy(): void {
        this.pages.forEach((page) => page.destroy());
        this.pages.clear();
    }

    private draw(page: ComponentRef<CorePageHooks>): void {
        this.environmentInjector.get(CoreDrawnPages).add(page);
        try {
            // The toolkit measures the page and fires its events right after this.
            page.changeDetectorRef.detectChanges();
        } catch (error) {
            // There is a way back from it all the same.
            this.environmentInjector.get(ErrorHandler).handleError(error);
        }
    }
}

/** Parameters come from links too, so a name that the page does not know is left out. */
function setInputs(page: ComponentRef<unknown>, params: Record<string, unknown>): void {
    const ids = findIds(params);
    for (const { templateName } of reflectComponentType(page.componentType)?.inputs ?? []) {
        const value = params[templateName] === undefined ? ids[templateName] : params[templateName];
        if (value !== undefined) {
            page.setInput(templateName, value);
        }
    }
}

/** Scripts of sites open pages with the records that they have. Ids that pages ask for are found in these. */
function findIds(params: Record<string, unknown>): Record<string, unknown> {
    const { module, discussion, submission, assessment, scorm } = params as Record<string, Record<string, unknown> | undefined>;

    return {
        cmId: module?.id,
        moduleId: module?.id ?? scorm?.coursemodule,
        moduleUrl: module?.url ?? scorm?.moduleurl,
        courseId: scorm?.course,
        discussionId: discussion?.discussion,
        submissionId: submission?.submissionid ?? submission?.id,
        assessmentId: assessment?.assessmentid ?? assessment?.id,
    };
}

/** Something on a page that decides with it whether people may leave: a stack beside a list, an activity shown in its course. */
export interface CorePagePart {
    /** Whether it may say no, so that a gesture must not start to take the page away. */
    mayRefuse(): boolean;
    /** @param isCovered Whether the page stays below another one, as it is. */
    canLeave(isCovered?: boolean): Promise<boolean>;
    /** Whether it holds something that would go with the page. */
    hasBegun(): Promise<boolean>;
    /** Completes when the changes asked for so far are done. */
    settled?(): Promise<void>;
}

/** The part that a page, or a component on it, has by its hooks. */
export const toPagePart = (find: () => CorePageHooks | undefined): CorePagePart => ({
    mayRefuse: () => !!find()?.ionViewCanLeave,
    canLeave: async (isCovered = false) => {
        try {
            return (await find()?.ionViewCanLeave?.(isCovered)) !== false;
        } catch {
            return false;
        }
    },
    hasBegun: async () => {
        const hooks = find();

        return !!hooks?.ionViewCanLeave && ((await hooks.hasBegun?.()) ?? true);
    },
});
