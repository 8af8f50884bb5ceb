import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    output,
    signal,
    viewChild,
} from '@angular/core';
import { Subject } from 'rxjs';

import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { holdPage, NavController } from '@navigation/nav-controller';
import { toPagePart } from '@navigation/page-host';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreLoggerProvider } from '@providers/logger';
import type { CoreSiteWSPreSets } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { CoreSitePluginsContent } from '../../providers/records';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { isScriptMistake } from '../../classes/script-mistake';

type Values = Record<string, unknown>;

/** What to ask a plug-in for, and what its template gets besides the answer. */
interface ContentRequest {
    component?: string;
    method?: string;
    args?: Values;
    data?: Values;
    preSets?: CoreSiteWSPreSets;
}

/** Shows what a method of a plug-in gives. Its template can ask for other content, here or on a page of its own. */
@Component({
    selector: 'core-site-plugins-plugin-content',
    templateUrl: './plugin-content.html',
    styles: ':host { display: block; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent, CoreLoadErrorComponent, CoreLoadingComponent],
})
export class CoreSitePluginsPluginContentComponent implements OnInit {
    readonly component = input<string>();
    readonly method = input<string>();
    readonly args = input<Values>();
    /** What the plug-in's handler got when it was loaded. */
    readonly initResult = input<CoreSitePluginsContent>();
    /** Values for the template. */
    readonly data = input<Values>();
    readonly preSets = input<CoreSiteWSPreSets>();
    readonly pageTitle = input<string>();

    /** Both give whether it is a refresh. */
    /* eslint-disable @angular-eslint/no-output-on-prefix -- known by these names */
    readonly onLoadingContent = output<boolean>();
    readonly onContentLoaded = output<boolean>();
    /* eslint-enable @angular-eslint/no-output-on-prefix */

    readonly dataLoaded = signal(false);
    /** Tells what the template has read by itself to make that old. */
    readonly invalidateObservable = new Subject<void>();

    /** What is shown here now; at first what the inputs say. */
    readonly request = computed<ContentRequest>(() => ({
        component: this.component(),
        method: this.method(),
        args: this.args(),
        preSets: this.preSets(),
        ...this.replacement(),
        data: { ...this.data(), ...this.replacement()?.data },
    }));
    readonly otherData = computed(() => this.answer()?.otherdata);
    /** All values that the template gets. */
    readonly jsData = computed<Values>(() => ({
        ...this.request().data,
        ...this.sitePlugins.createDataForJS(this.initResult(), this.answer()),
        ...this.operations,
    }));

    protected readonly screen = new CoreContentScreen((tellAge) => this.takeOver(tellAge));
    protected readonly answer = signal<CoreSitePluginsContent | undefined>(undefined);
    /** Nothing before the first answer. */
    protected readonly content = computed(() => this.answer() && (this.answer()!.templates?.[0]?.html ?? ''));
    protected readonly forceCompile = signal<boolean | number>(false);

    private readonly sitePlugins = inject(CoreSitePluginsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsPluginContent');
    private readonly utils = inject(CoreUtilsProvider);
    private readonly navController = inject(NavController, { optional: true });
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly compiled = viewChild(CoreCompileHtmlComponent);
    /** Content that came in place of the first. */
    private readonly replacement = signal<ContentRequest | undefined>(undefined);
    /** Counts up, so that an answer knows whether something else was asked for since. */
    private fetches = 0;
    /** Whether people have done something with what is shown, if only scrolled. */
    private isInUse = false;

    /** What templates and scripts may call. */
    private readonly operations = {
        fetchContent: this.fetchContent.bind(this),
        openContent: this.openContent.bind(this),
        refreshContent: this.refreshContent.bind(this),
        updateContent: this.updateContent.bind(this),
    };

    constructor() {
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        // Screen readers send nothing but a click.
        for (const event of ['pointerdown', 'keydown', 'wheel', 'click']) {
            host.addEventListener(event, () => (this.isInUse = true), { passive: true });
        }
        // A script decides whether people may leave the page, if it wants to: nobody is kept while the content loads.
        holdPage(
            toPagePart(() =>
                this.hasComponentFunction('ionViewCanLeave') ? { ionViewCanLeave: () => this.askScript() } : undefined,
            ),
        );
    }

    ngOnInit(): void {
        // Nobody serves an activity whose plug-in did not load.
        if (this.component() && this.method()) {
            void this.fetchContent();
        } else {
            this.dataLoaded.set(true);
        }
    }

    /** Never fails: a failure is shown. */
    async fetchContent(refresh = false): Promise<void> {
        await this.load(this.request(), refresh);
    }

    /** @param showSpinner Whether the old content goes away meanwhile. */
    async refreshContent(showSpinner = true): Promise<void> {
        const { component = '', method = '', args } = this.request();
        if (showSpinner) {
            this.dataLoaded.set(false);
        }
        this.invalidateObservable.next();
        await this.utils.ignoreErrors(this.sitePlugins.invalidateContent(component, method, args, this.siteId));
        await this.fetchContent(true);
    }

    /** Shows other content here. What is not given stays as it is. */
    async updateContent(
        args?: Values,
        component?: string,
        method?: string,
        jsData?: unknown,
        preSets?: CoreSiteWSPreSets,
    ): Promise<void> {
        const now = this.request();
        const replacement = {
            component: component || now.component,
            method: method || now.method,
            args,
            preSets: preSets ?? now.preSets,
            data: { ...this.replacement()?.data, ...(typeof jsData === 'object' ? jsData : undefined) },
        };
        this.dataLoaded.set(false);
        await this.load({ ...now, ...replacement }, false, () => this.replacement.set(replacement));
    }

    /** Opens other content on a page of its own. What is not given is the same as here. */
    async openContent(
        title?: string,
        args?: Values,
        component?: string,
        method?: string,
        jsData?: unknown,
        preSets?: CoreSiteWSPreSets,
        ptrEnabled?: unknown,
    ): Promise<void> {
        const now = this.request();
        await this.navController?.push('CoreSitePluginsPluginPage', {
            title: title || this.pageTitle(),
            component: component || now.component,
            method: method || now.method,
            args,
            initResult: this.initResult(),
            jsData: jsData === true ? this.jsData() : (jsData as Values | undefined),
            preSets,
            ptrEnabled,
        });
    }

    /** Calls a function that the template's script has set, once there is a script. */
    callComponentFunction(name: string, params: unknown[] = []): unknown {
        return this.compiled()?.callComponentFunction(name, params);
    }

    hasComponentFunction(name: string): boolean {
        return !!this.compiled()?.hasComponentFunction(name);
    }

    private async askScript(): Promise<boolean | void> {
        try {
            return (await this.callComponentFunction('ionViewCanLeave')) as boolean | void;
        } catch (error) {
            // A script says "stay" with a failure too. One that has a mistake would keep the user here for ever.
            if (!isScriptMistake(error)) {
                throw error;
            }
            this.logger.error('Error evaluating javascript', error);
        }
    }

    /**
     * The template begins anew with each answer, which would cost people their place, and what they write in it. A method of a plug-in
     * may do its work when it is read, so the site is not asked again, nor is work repeated that a template does by itself.
     */
    private async takeOver(tellAge: () => void): Promise<void> {
        const { component = '', method = '', args, preSets } = this.request();
        const { fetches } = this;
        const onlyStored = { component, ...preSets, omitExpires: true, forceOffline: true };
        const answer = await this.sitePlugins.getContent(component, method, args, onlyStored, this.siteId);
        if (fetches !== this.fetches || JSON.stringify(answer) === JSON.stringify(this.answer())) {
            return;
        }
        if (this.isInUse || this.content()?.includes('core-site-plugins-call-ws-on-load')) {
            tellAge();
        } else {
            this.show(answer);
            this.onContentLoaded.emit(false);
        }
    }

    private show(answer: CoreSitePluginsContent): void {
        this.answer.set(answer);
        this.isInUse = false;
        this.screen.loadError.set('');
        // Another value that means true: so the template and its script begin anew each time.
        this.forceCompile.update((last) => (last === true ? 1 : true));
    }

    /** @param accept Called when there is an answer, before it is shown. */
    @CoreReads()
    private async load(request: ContentRequest, refresh: boolean, accept?: () => void): Promise<void> {
        if (this.screen.isGone) {
            return;
        }
        const fetch = ++this.fetches;
        const isOutdated = () => fetch !== this.fetches || this.screen.isGone;
        const { component = '', method = '', args, preSets } = request;
        this.onLoadingContent.emit(refresh);
        try {
            const answer = await this.sitePlugins.getContent(component, method, args, { component, ...preSets }, this.siteId);
            if (isOutdated()) {
                return;
            }
            accept?.();
            this.show(answer);
        } catch (error) {
            if (isOutdated()) {
                return;
            }
            this.screen.showLoadError(error, 'core.errorloadingcontent', !!this.answer());
        }
        this.onContentLoaded.emit(refresh);
        this.dataLoaded.set(true);
    }
}
