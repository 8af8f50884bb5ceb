import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    linkedSignal,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CorePageComponent } from '@components/page/page';
import { CoreCourseActivityForm } from '@core/activity/classes/activity-form';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreEditorFieldDraftDirective } from '@core/editor/components/field-draft/field-draft';
import { NAV_PAGE, NavController, NavPage } from '@navigation/nav-controller';
import { CoreHeld, CoreScreen } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { isTitled, readTitle } from '../../providers/page-text';
import type { AddonModWikiPlace } from '../../providers/records';
import { AddonModWikiProvider, getPlaceId, toPlace, toPositiveNumber } from '../../providers/wiki';
import { AddonModWikiNewPage, AddonModWikiOfflineProvider } from '../../providers/wiki-offline';
import { AddonModWikiSyncProvider } from '../../providers/wiki-sync';

/** An existing page that is edited. */
interface EditedPage {
    id: number;
    title: string;
    /** The version that the text came from. */
    version?: number;
    /** The text as the site gave it. */
    content: string;
    /** What the user tried to save. The site may have taken it although its answer got lost. */
    sent?: string;
    /** Of the subwiki. The text names them by placeholders on the site. */
    files: CoreWSExternalFile[];
    /** Others are written in a markup of their own, whose source people edit. */
    isHtml: boolean;
}

/**
 * Writes a new page, which may wait until there is a connection, or edits one of the site or a section of it. While that is open, the
 * site keeps others from editing the same.
 */
@Component({
    selector: 'page-addon-mod-wiki-edit',
    templateUrl: './edit.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAutoRowsDirective,
        CoreEditorComponentsModule,
        CoreEditorFieldDraftDirective,
        CoreIconComponent,
        CoreMarkRequiredComponent,
        CorePageComponent,
        IonButton,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModWikiEditPage implements OnInit {
    readonly module = input<CoreCourseModuleData>();
    readonly courseId = input<number>();
    /** The page to edit; nothing for a new one, also for one that waits to be sent. */
    readonly pageId = input<number>();
    /** Name of the section to edit; nothing for the whole page. */
    readonly section = input<string>();
    /** Of a new page. Without it, the user chooses one. */
    readonly pageTitle = input<string>();
    readonly wikiId = input<number>();
    readonly subwikiId = input<number>();
    readonly userId = input<number>();
    readonly groupId = input<number>();

    private readonly app = inject(CoreAppProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly nav = inject(NavController);
    private readonly offline = inject(AddonModWikiOfflineProvider);
    private readonly page = inject(NAV_PAGE);
    private readonly screen = new CoreScreen();
    private readonly sync = inject(AddonModWikiSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly wikis = inject(AddonModWikiProvider);

    protected readonly component = AddonModWikiProvider.COMPONENT;
    protected readonly titleId = `addon-mod-wiki-title-${this.utils.getUniqueId('AddonModWikiTitle')}`;
    protected readonly form = new FormGroup({
        title: new FormControl('', { nonNullable: true }),
        text: new FormControl<string | null>(''),
    });
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    protected readonly work = new CoreCourseActivityForm<AddonModWikiNewPage>({
        control: this.form,
        element: this.formElement,
        outbox: this.sync.outbox,
    });

    protected readonly edited = signal<EditedPage | undefined>(undefined);
    protected readonly heading = computed(() => {
        const edited = this.edited();
        const title = edited ? readTitle(edited.title) : this.pageTitle();

        return title
            ? this.translate.instant('addon.mod_wiki.editingpage', { $a: title })
            : this.translate.instant('addon.mod_wiki.newpagehdr');
    });
    /** Whether the user chooses the title: also one that is given may turn out to be taken. */
    protected readonly hasTitleField = linkedSignal(() => !this.pageTitle());
    protected readonly wiki = signal<CoreCourseModuleData | undefined>(undefined);
    /** Why the page is not safely locked any more. */
    protected readonly lockNotice = signal('');
    /** What tells the draft from others of the wiki. */
    protected readonly draftParams = computed(() => {
        const [page, title, section] = [this.edited(), this.pageTitle(), this.section()];

        return page
            ? { pageid: page.id, ...(section ? { section } : {}) }
            : { subwiki: getPlaceId(this.place), ...(title ? { pagetitle: title } : {}) };
    });

    private place: AddonModWikiPlace & { subwikiid: number } = { wikiid: 0, groupid: 0, userid: 0, subwikiid: 0 };
    private waiting?: AddonModWikiNewPage;
    /** Keeps the page locked. */
    private lock?: CoreHeld;
    /** Whether what is being edited has changed on the site. */
    private hasChangedOnSite = false;

    async ngOnInit(): Promise<void> {
        const place = toPlace({ wikiid: this.wikiId(), groupid: this.groupId(), userid: this.userId() });
        this.place = { ...place, subwikiid: toPositiveNumber(this.subwikiId()) };
        let pageId = this.pageId();
        const title = this.pageTitle()?.trim();
        if (!pageId && title) {
            const { siteId } = this.work;
            this.waiting = await this.offline.getPage(this.place, title, siteId).catch(() => undefined);
            const editing = this.waiting && this.sync.outbox.edit(this.waiting, siteId);
            try {
                if (editing && !(await editing.row)) {
                    // It was on its way when it was opened.
                    this.waiting = undefined;
                    pageId = await this.findSentPage(title);
                }
                await this.work.open(this.waiting, (row) => this.fill(pageId, row));
            } finally {
                editing?.end();
            }
        } else {
            await this.work.open(undefined, () => this.fill(pageId));
        }
    }

    protected async save(): Promise<void> {
        await this.work.allBack();
        const page = this.edited();
        const mayGoOn = page ? await this.mayReplace(page) : await this.mayAdd();
        if (!mayGoOn) {
            return;
        }
        const written = this.textUtils.restorePluginfileUrls(this.form.controls.text.value ?? '', page?.files);
        const text = !page
            ? this.textUtils.formatHtmlLines(written)
            : page.isHtml
              ? this.textUtils.formatChangedLines(written, page.content)
              : written;
        const module = this.wiki()!;
        const { siteId } = this.work;
        const place = { module, courseId: module.course!, errorMessage: 'addon.mod_wiki.errorsaving' };
        // Both are gone once the form has closed its page.
        const below = this.nav.getPrevious(this.page);
        const isAlone = this.nav.pages()[0] === this.page && !!this.nav.wayOut();
        let isDone = false;
        if (page) {
            await this.work.sendBy(async () => {
                page.sent = text;
                await this.wikis.editPage(page.id, text, this.section(), siteId);
                if (page.isHtml && !this.section()) {
                    const shown = this.textUtils.replacePluginfileUrls(text, page.files);
                    await this.utils.ignoreErrors(this.wikis.enterText(page.id, shown, siteId));
                }
                await this.utils.ignoreErrors(this.wikis.invalidatePage(page.id, siteId));
                // Whoever has left is somewhere else by now.
                isDone = !this.screen.isGone;

                return true;
            }, place);
        } else {
            const title = this.form.controls.title.value.trim();
            const row = { ...this.place, title, cachedcontent: text, timecreated: this.waiting?.timecreated ?? Date.now() };
            // With another name it takes the place of what waits, which must not be on the site too.
            const replaced = this.waiting?.title === title ? undefined : await this.findWaiting(this.waiting?.title);
            if (replaced && !(await this.withdraw(replaced))) {
                return;
            }
            await this.work.send(row, place);
            isDone = !this.nav.pages().includes(this.page);
            if (replaced && !isDone) {
                await this.offline.pages.put(replaced, siteId);
            }
            this.hasTitleField.update((has) => has || !isDone);
        }
        if (isDone) {
            await this.showPage(page?.title ?? this.form.controls.title.value.trim(), below, isAlone);
        }
    }

    private async withdraw(page: AddonModWikiNewPage): Promise<boolean> {
        try {
            await this.whileSending(() => this.sync.outbox.discard(page, this.work.siteId));

            return true;
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'addon.mod_wiki.errorsaving', true);

            return false;
        }
    }

    /** Nobody writes meanwhile what would not be saved. */
    private async whileSending<T>(work: () => Promise<T>): Promise<T> {
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            return await work();
        } finally {
            void loading.dismiss();
        }
    }

    private async fill(pageId?: number, waiting?: AddonModWikiNewPage): Promise<void> {
        if (pageId) {
            await this.fillFromSite(pageId);
        } else {
            this.form.setValue({ title: this.pageTitle() ?? '', text: waiting?.cachedcontent ?? '' });
            await this.loadWiki();
        }
    }

    private async fillFromSite(pageId: number): Promise<void> {
        const { siteId } = this.work;
        const contents = await this.wikis.getPageContents(pageId, { siteId });
        this.place = { ...toPlace(contents), subwikiid: contents.subwikiid };
        if (!contents.caneditpage) {
            throw this.refuse('addon.mod_wiki.cannoteditpage');
        }
        // Whoever has left must not lock it for all others.
        await this.screen.ask(() => this.loadWiki());
        const [files, { content = '', contentformat = 'html', version }] = await Promise.all([
            this.wikis.getSubwikiFiles(this.place, { cmId: this.wiki()!.id, siteId }),
            this.wikis.getPageForEditing(pageId, this.section(), false, siteId),
        ]);
        const isHtml = contentformat === 'html';
        const text = isHtml ? this.textUtils.replacePluginfileUrls(content, files) : content;
        this.form.setValue({ title: contents.title, text });
        this.edited.set({ id: pageId, title: contents.title, version, content, files, isHtml });
        this.lock?.end();
        // Classmates may write once somebody has left the form below other pages. Whoever comes back hears what has changed.
        this.lock = this.screen.repeat(() => void this.renewLock(this.edited()!), AddonModWikiProvider.RENEW_LOCK_TIME);
    }

    /** A link may tell no more than the page. */
    private async loadWiki(): Promise<void> {
        const { siteId } = this.work;
        const [module, courseId] = [this.module(), this.courseId()];
        if (module?.id && courseId) {
            this.wiki.set({ ...module, course: courseId });

            return;
        }
        if (!this.place.wikiid) {
            throw this.refuse('addon.mod_wiki.cannoteditpage');
        }
        const { id, course } = await this.courses.getModuleBasicInfoByInstance(this.place.wikiid, 'wiki', siteId);
        this.wiki.set({ ...(await this.courses.getModuleToOpen(id, course, siteId, 'wiki')), course });
    }

    private async findSentPage(title: string): Promise<number | undefined> {
        const options = { siteId: this.work.siteId, readingStrategy: CoreSitesReadingStrategy.PreferNetwork };
        const pages = await this.wikis.getSubwikiPages(this.place, options).catch(() => []);

        return pages.find((page) => isTitled(page.title, title))?.id;
    }

    /** A new page that waits under a title: the site may have refused it since this form has opened. */
    private async findWaiting(title = ''): Promise<AddonModWikiNewPage | undefined> {
        return title ? this.offline.getPage(this.place, title, this.work.siteId) : undefined;
    }

    /** Whether a new page can be kept under its title. People are told why not. */
    private async mayAdd(): Promise<boolean> {
        const fault = await this.whileSending(() => this.findFault(this.form.controls.title.value.trim()));
        if (fault) {
            this.hasTitleField.set(true);
            void this.domUtils.showErrorModal(fault, true);
        }

        return !fault;
    }

    private async findFault(title: string): Promise<string | undefined> {
        if (!title) {
            return 'addon.mod_wiki.titleshouldnotbeempty';
        }
        const options = { cmId: this.wiki()!.id, siteId: this.work.siteId };
        const isWaiting = this.waiting?.title !== title && !!(await this.findWaiting(title));

        return isWaiting || (await this.wikis.isTitleUsed(this.place, title, options)) ? 'addon.mod_wiki.pageexists' : undefined;
    }

    /** Whether what is saved may take the place of what the site has now: people fall asleep with a page open, and so do phones. */
    private async mayReplace(page: EditedPage): Promise<boolean> {
        if (this.app.isOnline()) {
            await this.whileSending(() => this.renewLock(page));
        }
        if (!this.hasChangedOnSite) {
            return true;
        }
        try {
            await this.domUtils.showConfirm(this.translate.instant('addon.mod_wiki.confirmreplace'));
        } catch {
            return false;
        }

        return true;
    }

    private async renewLock(page: EditedPage): Promise<void> {
        const read = (lockOnly: boolean) => this.wikis.getPageForEditing(page.id, this.section(), lockOnly, this.work.siteId);
        try {
            const { version } = await read(true);
            const isNew = version !== undefined && version !== page.version;
            // The new version may have changed another section.
            const content = isNew ? (await read(false)).content : page.content;
            this.hasChangedOnSite = content !== page.content && content !== page.sent;
            this.lockNotice.set(this.hasChangedOnSite ? this.translate.instant('addon.mod_wiki.wrongversion') : '');
        } catch (error) {
            // Without a connection nobody can tell, and saving will say it.
            if (this.utils.isWebServiceError(error)) {
                this.lockNotice.set(this.domUtils.getErrorMessage(error) ?? '');
            }
        }
    }

    /**
     * Opens the page that was written, unless the screen below shows it.
     *
     * @param isAlone Whether the form was all that a link had opened, so that its stack is gone.
     */
    private async showPage(title: string, below: NavPage | undefined, isAlone: boolean): Promise<void> {
        const module = this.wiki()!;
        const pageId = this.edited()?.id;
        const courseId = module.course!;
        const params = below?.name === 'AddonModWikiIndexPage' ? below.params : undefined;
        const isWiki = (params?.['module'] as CoreCourseModuleData | undefined)?.id === module.id;
        const wiki = await this.wikis.records.get(courseId, module.id, { siteId: this.work.siteId }).catch(() => undefined);
        const [shownId, shownTitle] = [params?.['pageId'], params?.['pageTitle']];
        const isShown =
            isWiki && (shownId ? shownId === pageId : shownTitle ? shownTitle === title : title === wiki?.firstpagetitle);
        if (!isShown) {
            const { wikiid: wikiId, subwikiid: subwikiId, userid: userId, groupid: groupId } = this.place;
            const target = { module, courseId, pageId, pageTitle: title, wikiId, subwikiId, userId, groupId };
            await this.links.goInSite(isAlone ? undefined : this.nav, 'AddonModWikiIndexPage', target, this.work.siteId);
        }
    }

    private refuse(key: string): CoreError {
        return new CoreError(this.translate.instant(key));
    }
}
