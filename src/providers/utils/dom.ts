import { inject, Injector, KeyValueChanges, Service, SimpleChange } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import { TranslateService } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { CoreCanceledError } from '@classes/canceled-error';
import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreWSError } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreDialogs } from './dom-dialogs';
import { getDownloadQuestion } from './dom-download';
import * as elements from './dom-elements';
import { getDebugHtml, toErrorHtml, writeErrorAsJson } from './dom-errors';
import * as html from './dom-html';
import * as scroll from './dom-scroll';
import {
    CoreAlertHandle,
    CoreAlertOptions,
    CoreAlertTitle,
    CoreFileSizeSum,
    CoreFormRef,
    CoreLoadingHandle,
    CoreRestoredLinkFunction,
    CoreScrollContent,
    CoreToastHandle,
} from './dom-types';
import { CoreTooltips } from './tooltips';
import { CoreOpener } from './open';
import { promiseWorks, timeoutPromise } from './promises';
import { maskSecrets } from './secrets';
import { CoreTextUtilsProvider } from './text';
import { CoreUrlUtilsProvider } from './url';

export type * from './dom-types';

/** How long a question about a download waits to know the free space, in milliseconds: a busy disk may not tell. */
const FREE_SPACE_PATIENCE = 2000;

/** Dialogs, errors, and what screens do with elements and HTML. */
@Service()
export class CoreDomUtilsProvider {
    static readonly INSTANCE_ID_ATTR_NAME = 'core-instance-id';

    /** Whether errors are shown with what the site tells about their cause. Kept here, so that a message is made at once. */
    debugDisplay = false;

    private readonly dialogs = inject(CoreDialogs);
    private readonly translate = inject(TranslateService);
    private readonly sanitizer = inject(DomSanitizer);
    private readonly injector = inject(Injector);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreDomUtilsProvider');

    private readonly instances = new Map<string, unknown>();
    private lastInstanceId = 0;

    constructor() {
        void this.readDebugDisplay();
    }

    // Dialogs.

    showAlert(
        title: CoreAlertTitle | undefined,
        message: string,
        buttonText?: string,
        autocloseTime?: number,
    ): Promise<CoreAlertHandle> {
        const buttons = [buttonText || this.translate.instant('core.ok')];

        return this.showAlertWithOptions({ title, message, buttons }, autocloseTime);
    }

    showAlertTranslated(
        titleKey: string | undefined | null,
        messageKey: string,
        buttonText?: string,
        autocloseTime?: number,
    ): Promise<CoreAlertHandle> {
        const title = titleKey ? this.translate.instant(titleKey) : undefined;

        return this.showAlert(title, this.translate.instant(messageKey), buttonText, autocloseTime);
    }

    /** Shows an alert; while one with the same title and message is open, that one is the answer. */
    showAlertWithOptions(options: CoreAlertOptions = {}, autocloseTime?: number): Promise<CoreAlertHandle> {
        return this.dialogs.showAlert(options, autocloseTime);
    }

    /** Resolves on OK with the values of the inputs, if there are any; a decline fails with a cancelled error. */
    async showConfirm<T = unknown>(
        message: string,
        title?: CoreAlertTitle,
        okText?: string,
        cancelText?: string,
        options: CoreAlertOptions = {},
    ): Promise<T> {
        const cssClass = title ? options.cssClass : `${options.cssClass ?? ''} core-nohead`.trim();
        const answer = await this.dialogs.ask({ ...options, title, message, cssClass }, okText, cancelText);
        if (!answer) {
            throw this.createCanceledError();
        }

        return answer.values as T;
    }

    /** The same for a deletion; the message is a translation key. */
    showDeleteConfirm<T = unknown>(
        messageKey = 'core.areyousure',
        params: Record<string, unknown> = {},
        options: CoreAlertOptions = {},
    ): Promise<T> {
        const message = this.translate.instant(messageKey, params);

        return this.showConfirm(message, undefined, this.translate.instant('core.delete'), undefined, options);
    }

    /** Asks for a text. A decline fails with nothing. */
    async showPrompt(message: string, title?: string, placeholder?: string | null, type = 'password'): Promise<string> {
        const input = {
            name: 'promptinput',
            placeholder: placeholder ?? this.translate.instant('core.login.password'),
            type: type as 'password',
        };
        const answer = await this.dialogs.ask({ title, message, inputs: [input] });
        if (!answer) {
            return Promise.reject();
        }

        return (answer.values as { promptinput?: string } | undefined)?.promptinput ?? '';
    }

    showToast(text: string, needsTranslate = false, duration = 2000, cssClass = '', dismissOnPageChange = true): CoreToastHandle {
        return this.dialogs.showToast(
            needsTranslate ? this.translate.instant(text) : text,
            duration,
            cssClass,
            dismissOnPageChange,
        );
    }

    /** Covers the screen until dismissed, but only if that takes a moment. */
    showModalLoading(text?: string, needsTranslate = false): CoreLoadingHandle {
        const key = text || 'core.loading';

        return this.dialogs.showLoading(needsTranslate || !text ? this.translate.instant(key) : text);
    }

    /** Gives the answer of the current site, and says meanwhile why it takes long, where no loading overlay does. */
    async explainSilence<T>(answer: Promise<T>): Promise<T> {
        const site = this.injector.get(CoreSitesProvider).getCurrentSite();
        let isSilent = false;
        // While a file is on its way, only that takes long.
        while (!isSilent && (await site?.outlasts(answer))) {
            isSilent = !!site?.isSilent();
        }
        if (isSilent && !this.dialogs.isLoading()) {
            const toast = this.showToast('core.sitesilent', true, 0);
            void promiseWorks(answer).then(() => toast.dismiss());
        }

        return answer;
    }

    showDownloadAppNoticeModal(message: string, link?: string): void {
        const buttons = [{ text: this.translate.instant('core.ok') as string, role: 'cancel', handler: () => undefined }];
        if (link) {
            buttons.push({
                text: this.translate.instant('core.download'),
                role: 'download',
                handler: () => void this.openInBrowser(link),
            });
        }
        void this.dialogs.showPlainAlert(message, buttons);
    }

    createCanceledError(): CoreCanceledError {
        return new CoreCanceledError();
    }

    isCanceledError(error: unknown): boolean {
        return !!error && typeof error === 'object' && (error as CoreCanceledError).coreCanceled === true;
    }

    // Errors.

    /** The text to show for an error, as HTML; null when nothing is to be shown. */
    getErrorMessage(error: unknown, needsTranslate = false): string | null {
        let message = error;
        let debugHtml = '';

        if (error && typeof error === 'object') {
            const text = this.getText();
            if (this.debugDisplay) {
                debugHtml = getDebugHtml(error, text);
                this.logger.error(maskSecrets(writeErrorAsJson(error)));
            }
            if (this.isCanceledError(error) || (error as CoreWSError).isTreated) {
                return null;
            }
            message = text.getErrorMessageFromError(error);
            if (!message) {
                // It holds what there is to know about the cause.
                message = writeErrorAsJson(error);
                debugHtml = '';
            }
        }
        if (message === CoreConstants.DONT_SHOW_ERROR) {
            return null;
        }
        const shown = String(message ?? '');

        return toErrorHtml(needsTranslate && shown ? this.translate.instant(shown) : shown, debugHtml, this.getText());
    }

    getErrorTitle(message: string): SafeHtml | string {
        const offlineKeys = ['core.networkerrormsg', 'core.fileuploader.errormustbeonlinetoupload'];
        if (offlineKeys.some((key) => message === this.translate.instant(key))) {
            return this.sanitizer.bypassSecurityTrustHtml(this.getConnectionWarningIconHtml());
        }

        return this.getText().decodeHTML(this.translate.instant('core.error'));
    }

    getConnectionWarningIconHtml(): string {
        // A cloud that is crossed out.
        return (
            '<svg class="core-offline-icon" viewBox="0 0 24 24" width="32" height="32" fill="none" stroke="currentColor" ' +
            'stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">' +
            '<path d="M9.5 5.6A6 6 0 0 1 17.8 10 4.5 4.5 0 0 1 20.9 16.6M17 19H7a5 5 0 0 1-.8-9.9M3 3l18 18"/></svg>'
        );
    }

    /** Shows an error; a cancelled one shows nothing. */
    async showErrorModal(error: unknown, needsTranslate = false, autocloseTime?: number): Promise<CoreAlertHandle | undefined> {
        const message = this.getErrorMessage(error, needsTranslate);

        return message === null ? undefined : this.showAlert(this.getErrorTitle(message), message, undefined, autocloseTime);
    }

    /** Shows an error, or the default message when it has none of its own. */
    async showErrorModalDefault(
        error: unknown,
        defaultError: string,
        needsTranslate = false,
        autocloseTime?: number,
    ): Promise<CoreAlertHandle | undefined> {
        if (this.isCanceledError(error) || this.getText().getErrorMessageFromError(error)) {
            return this.showErrorModal(error, false, autocloseTime);
        }

        return this.showErrorModal(defaultError, needsTranslate, autocloseTime);
    }

    /** Asks before a download that is large, or of unknown size. Fails when it may not start. */
    async confirmDownloadSize(
        size: CoreFileSizeSum,
        message?: string,
        unknownMessage?: string,
        wifiThreshold?: number,
        limitedThreshold?: number,
        alwaysConfirm = false,
    ): Promise<void> {
        const app = this.injector.get(CoreAppProvider);
        const freeSpace = app.isDesktop()
            ? undefined
            : await timeoutPromise(this.injector.get(CoreFileProvider).calculateFreeSpace(), FREE_SPACE_PATIENCE).catch(
                  () => undefined,
              );

        const question = getDownloadQuestion(
            size,
            freeSpace,
            { message, unknownMessage, wifiThreshold, limitedThreshold, alwaysConfirm },
            { app, text: this.getText(), translate: this.translate },
        );
        if (question) {
            if (size.siteId) {
                this.injector.get(CoreSitesProvider).stopIfLeft(size.siteId);
            }
            await this.showConfirm(question, size.title);
        }
    }

    getElementMeasure(
        element: HTMLElement,
        getWidth: boolean,
        usePadding = false,
        useMargin = false,
        useBorder = false,
        innerMeasure = false,
    ): number {
        const use = { padding: usePadding, margin: useMargin, border: useBorder };

        return elements.getElementMeasure(element, getWidth, use, innerMeasure);
    }

    getElementWidth(
        element: HTMLElement,
        usePadding = false,
        useMargin = false,
        useBorder = false,
        innerMeasure = false,
    ): number {
        return this.getElementMeasure(element, true, usePadding, useMargin, useBorder, innerMeasure);
    }

    getElementHeight(
        element: HTMLElement,
        usePadding = false,
        useMargin = false,
        useBorder = false,
        innerMeasure = false,
    ): number {
        return this.getElementMeasure(element, false, usePadding, useMargin, useBorder, innerMeasure);
    }

    /** A size for a style: a bare number is pixels, nothing stays empty, a text with a unit stays as it is. */
    formatPixelsSize(size?: string | number | null): string {
        return elements.formatPixelsSize(size);
    }

    focusElement(element: HTMLElement | null | undefined): void {
        element?.focus?.();
        const app = this.injector.get(CoreAppProvider);
        if (app.isAndroid() && this.supportsInputKeyboard(element)) {
            // Some versions do not open it by themselves.
            app.openKeyboard();
        }
    }

    supportsInputKeyboard(element: HTMLElement | null | undefined): boolean {
        return elements.supportsInputKeyboard(element);
    }

    getDataFromForm(form: HTMLFormElement | null | undefined): Record<string, string | boolean> {
        return elements.getDataFromForm(form);
    }

    triggerFormSubmittedEvent(formRef: CoreFormRef, online?: boolean, siteId?: string): void {
        if (formRef) {
            const data = { action: 'submit' as const, form: formRef.nativeElement, online: !!online };
            this.injector.get(CoreEventsProvider).trigger(CoreEventsProvider.FORM_ACTION, data, siteId);
        }
    }

    triggerFormCancelledEvent(formRef: CoreFormRef, siteId?: string): void {
        if (formRef) {
            const data = { action: 'cancel' as const, form: formRef.nativeElement };
            this.injector.get(CoreEventsProvider).trigger(CoreEventsProvider.FORM_ACTION, data, siteId);
        }
    }

    storeInstanceByElement(element: Element, instance: unknown): string {
        const id = String(++this.lastInstanceId);
        this.instances.set(id, instance);
        element.setAttribute(CoreDomUtilsProvider.INSTANCE_ID_ATTR_NAME, id);

        return id;
    }

    getInstanceByElement<T = unknown>(element: Element | null | undefined): T | undefined {
        const id = element?.getAttribute(CoreDomUtilsProvider.INSTANCE_ID_ATTR_NAME);

        return id ? (this.instances.get(id) as T) : undefined;
    }

    removeInstanceById(id: string): void {
        this.instances.delete(id);
    }

    createChangesFromKeyValueDiff(changes: KeyValueChanges<string, unknown>): Record<string, SimpleChange> {
        return elements.createChangesFromKeyValueDiff(changes);
    }

    isRichTextEditorSupported(): boolean {
        return 'contentEditable' in HTMLElement.prototype;
    }

    async isRichTextEditorEnabled(): Promise<boolean> {
        return (
            this.isRichTextEditorSupported() &&
            !!(await this.injector.get(CoreConfigProvider).get<number | boolean>(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, true))
        );
    }

    scrollToTop(content: CoreScrollContent, duration?: number): Promise<void> {
        return scroll.scrollTo(content, scroll.getScrollElement(content).scrollLeft, 0, duration);
    }

    /** Answers whether there was an invalid input. */
    scrollToInputError(content: CoreScrollContent): boolean {
        return scroll.scrollToInputError(content);
    }

    // HTML.

    /** A detached element that holds the parsed HTML. Nothing in it loads or runs while it is detached. */
    convertToElement(text: string): HTMLElement {
        return html.convertToElement(text);
    }

    wrapElement(element: Element, wrapper: Element): void {
        html.wrapElement(element, wrapper);
    }

    getHTMLElementAttribute(text: string, attribute: string): string | null {
        return html.convertToElement(text).firstElementChild?.getAttribute(attribute) ?? null;
    }

    restoreSourcesInHtml(text: string, paths: Record<string, string>, anchorFn?: CoreRestoredLinkFunction): string {
        return html.restoreSourcesInHtml(text, paths, anchorFn);
    }

    /** @deprecated Use the operation of this name of `CoreFilepoolProvider`. */
    extractDownloadableFilesFromHtml(text: string): string[] {
        this.logger.error(
            'The function extractDownloadableFilesFromHtml has been moved to CoreFilepoolProvider. Please use that one.',
        );
        const urls = this.injector.get(CoreUrlUtilsProvider);

        return html.findDownloadableFiles(html.convertToElement(text), (url) => urls.isDownloadableUrl(url));
    }

    moveChildren(oldParent: Node, newParent: Node, prepend = false): Node[] {
        return html.moveChildren(oldParent, newParent, prepend);
    }

    handleBootstrapTooltips(element: HTMLElement): void {
        const tooltips = this.injector.get(CoreTooltips);
        html.handleBootstrapTooltips(element, (event, content, isHtml) => void tooltips.show(event, content, isHtml));
    }

    viewImage(image: string, title?: string | null, component?: string, componentId?: string | number, fullScreen = false): void {
        if (image) {
            const params = { title: title ?? undefined, image, component, componentId };
            void this.injector.get(CoreModals).open('CoreViewerImagePage', params, { fullscreen: fullScreen });
        }
    }

    openInBrowser(url: string): void {
        this.injector.get(CoreOpener).openInBrowser(url);
    }

    private getText(): CoreTextUtilsProvider {
        return this.injector.get(CoreTextUtilsProvider);
    }

    /** After the construction: the settings store may need this service itself. */
    private async readDebugDisplay(): Promise<void> {
        await Promise.resolve();
        const config = this.injector.get(CoreConfigProvider);
        this.debugDisplay = !!(await config.get<number | boolean>(CoreConstants.SETTINGS_DEBUG_DISPLAY, false));
    }
}

export class CoreDomUtils extends makeSingleton(CoreDomUtilsProvider) {}
