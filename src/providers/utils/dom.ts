import { KeyValueChanges, Service, SimpleChange } from '@angular/core';
import { SafeHtml } from '@angular/platform-browser';

import { CoreCanceledError } from '@classes/canceled-error';
import { makeSingleton } from '@singletons/core.singletons';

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

export type * from './dom-types';

/** Dialogs, errors, and what screens do with elements and HTML. */
@Service()
export class CoreDomUtilsProvider {
    static readonly INSTANCE_ID_ATTR_NAME = 'core-instance-id';

    // Dialogs.

    showAlert(
        _title: CoreAlertTitle | undefined,
        _message: string,
        _buttonText?: string,
        _autocloseTime?: number,
    ): Promise<CoreAlertHandle> {
        throw new Error('Not built yet.');
    }

    showAlertTranslated(
        _titleKey: string | undefined | null,
        _messageKey: string,
        _buttonText?: string,
        _autocloseTime?: number,
    ): Promise<CoreAlertHandle> {
        throw new Error('Not built yet.');
    }

    /** Shows an alert; while one with the same title and message is open, that one is the answer. */
    showAlertWithOptions(_options: CoreAlertOptions = {}, _autocloseTime?: number): Promise<CoreAlertHandle> {
        throw new Error('Not built yet.');
    }

    /** Resolves on OK with the values of the inputs, if there are any; a decline fails with a cancelled error. */
    showConfirm<T = unknown>(
        _message: string,
        _title?: CoreAlertTitle,
        _okText?: string,
        _cancelText?: string,
        _options: CoreAlertOptions = {},
    ): Promise<T> {
        throw new Error('Not built yet.');
    }

    /** The same for a deletion; the message is a translation key. */
    showDeleteConfirm<T = unknown>(
        _messageKey = 'core.areyousure',
        _params: Record<string, unknown> = {},
        _options: CoreAlertOptions = {},
    ): Promise<T> {
        throw new Error('Not built yet.');
    }

    /** Asks for a text. A decline fails with nothing. */
    showPrompt(_message: string, _title?: string, _placeholder?: string | null, _type = 'password'): Promise<string> {
        throw new Error('Not built yet.');
    }

    showToast(
        _text: string,
        _needsTranslate = false,
        _duration = 2000,
        _cssClass = '',
        _dismissOnPageChange = true,
    ): CoreToastHandle {
        throw new Error('Not built yet.');
    }

    /** Covers the screen until dismissed, but only if that takes a moment. */
    showModalLoading(_text?: string, _needsTranslate = false): CoreLoadingHandle {
        throw new Error('Not built yet.');
    }

    showDownloadAppNoticeModal(_message: string, _link?: string): void {
        throw new Error('Not built yet.');
    }

    createCanceledError(): CoreCanceledError {
        return new CoreCanceledError();
    }

    isCanceledError(error: unknown): boolean {
        return !!error && typeof error === 'object' && (error as CoreCanceledError).coreCanceled === true;
    }

    // Errors.

    /** The text to show for an error, as HTML; null when nothing is to be shown. */
    getErrorMessage(_error: unknown, _needsTranslate = false): string | null {
        throw new Error('Not built yet.');
    }

    getErrorTitle(_message: string): SafeHtml | string {
        throw new Error('Not built yet.');
    }

    getConnectionWarningIconHtml(): string {
        throw new Error('Not built yet.');
    }

    /** Shows an error; a cancelled one shows nothing. */
    showErrorModal(_error: unknown, _needsTranslate = false, _autocloseTime?: number): Promise<CoreAlertHandle | undefined> {
        throw new Error('Not built yet.');
    }

    /** Shows an error, or the default message when it has none of its own. */
    showErrorModalDefault(
        _error: unknown,
        _defaultError: string,
        _needsTranslate = false,
        _autocloseTime?: number,
    ): Promise<CoreAlertHandle | undefined> {
        throw new Error('Not built yet.');
    }

    /** Asks before a download that is large, or of unknown size. Fails when it may not start. */
    confirmDownloadSize(
        _size: CoreFileSizeSum,
        _message?: string,
        _unknownMessage?: string,
        _wifiThreshold?: number,
        _limitedThreshold?: number,
        _alwaysConfirm = false,
    ): Promise<void> {
        throw new Error('Not built yet.');
    }

    // Elements.

    closest(_element: Element | null | undefined, _selector: string): Element | null {
        throw new Error('Not built yet.');
    }

    getElementMeasure(
        _element: HTMLElement,
        _getWidth: boolean,
        _usePadding = false,
        _useMargin = false,
        _useBorder = false,
        _innerMeasure = false,
    ): number {
        throw new Error('Not built yet.');
    }

    getElementWidth(
        _element: HTMLElement,
        _usePadding = false,
        _useMargin = false,
        _useBorder = false,
        _innerMeasure = false,
    ): number {
        throw new Error('Not built yet.');
    }

    getElementHeight(
        _element: HTMLElement,
        _usePadding = false,
        _useMargin = false,
        _useBorder = false,
        _innerMeasure = false,
    ): number {
        throw new Error('Not built yet.');
    }

    getComputedStyleMeasure(_style: CSSStyleDeclaration, _measure: string): number {
        throw new Error('Not built yet.');
    }

    /** A size for a style: a bare number is pixels, nothing stays empty, a text with a unit stays as it is. */
    formatPixelsSize(_size?: string | number | null): string {
        throw new Error('Not built yet.');
    }

    getElementXY(_container: HTMLElement, _selector?: string, _positionParentClass = 'scroll-content'): [number, number] | null {
        throw new Error('Not built yet.');
    }

    isElementOutsideOfScreen(_scrollElement: HTMLElement, _element: HTMLElement): boolean {
        throw new Error('Not built yet.');
    }

    waitElementToExist<T extends Element = HTMLElement>(_findFunction: () => T | null | undefined): Promise<T> {
        throw new Error('Not built yet.');
    }

    focusElement(_element: HTMLElement | null | undefined): void {
        throw new Error('Not built yet.');
    }

    supportsInputKeyboard(_element: HTMLElement | null | undefined): boolean {
        throw new Error('Not built yet.');
    }

    getDataFromForm(_form: HTMLFormElement | null | undefined): Record<string, string | boolean> {
        throw new Error('Not built yet.');
    }

    triggerFormSubmittedEvent(_formRef: CoreFormRef, _online?: boolean, _siteId?: string): void {
        throw new Error('Not built yet.');
    }

    triggerFormCancelledEvent(_formRef: CoreFormRef, _siteId?: string): void {
        throw new Error('Not built yet.');
    }

    storeInstanceByElement(_element: Element, _instance: unknown): string {
        throw new Error('Not built yet.');
    }

    getInstanceByElement<T = unknown>(_element: Element | null | undefined): T | undefined {
        throw new Error('Not built yet.');
    }

    removeInstanceById(_id: string): void {
        throw new Error('Not built yet.');
    }

    createChangesFromKeyValueDiff(_changes: KeyValueChanges<string, unknown>): Record<string, SimpleChange> {
        throw new Error('Not built yet.');
    }

    isRichTextEditorSupported(): boolean {
        throw new Error('Not built yet.');
    }

    isRichTextEditorEnabled(): Promise<boolean> {
        throw new Error('Not built yet.');
    }

    // Scrolling.

    scrollTo(_content: CoreScrollContent, _x: number, _y: number, _duration?: number): Promise<void> {
        throw new Error('Not built yet.');
    }

    scrollToTop(_content: CoreScrollContent, _duration?: number): Promise<void> {
        throw new Error('Not built yet.');
    }

    scrollToBottom(_content: CoreScrollContent, _duration?: number): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** Answers whether there was such an element. */
    scrollToElementBySelector(_content: CoreScrollContent, _selector: string, _duration?: number): boolean {
        throw new Error('Not built yet.');
    }

    /** Answers whether there was an invalid input. */
    scrollToInputError(_content: CoreScrollContent): boolean {
        throw new Error('Not built yet.');
    }

    getContentHeight(_content: CoreScrollContent): number {
        throw new Error('Not built yet.');
    }

    getScrollTop(_content: CoreScrollContent): number {
        throw new Error('Not built yet.');
    }

    getScrollHeight(_content: CoreScrollContent): number {
        throw new Error('Not built yet.');
    }

    // HTML.

    /** A detached element that holds the parsed HTML. Nothing in it loads or runs while it is detached. */
    convertToElement(_html: string): HTMLElement {
        throw new Error('Not built yet.');
    }

    getContentsOfElement(_element: Element, _selector: string): string | undefined {
        throw new Error('Not built yet.');
    }

    removeElement(_element: Element | null | undefined, _selector: string): void {
        throw new Error('Not built yet.');
    }

    wrapElement(_element: Element, _wrapper: Element): void {
        throw new Error('Not built yet.');
    }

    getHTMLElementAttribute(_html: string, _attribute: string): string | null {
        throw new Error('Not built yet.');
    }

    /** The HTML without attributes whose names are not valid. */
    fixHtml(_html: string): string {
        throw new Error('Not built yet.');
    }

    removeElementFromHtml(_html: string, _selector: string, _removeAll = false): string {
        throw new Error('Not built yet.');
    }

    restoreSourcesInHtml(_html: string, _paths: Record<string, string>, _anchorFn?: CoreRestoredLinkFunction): string {
        throw new Error('Not built yet.');
    }

    /** @deprecated Use the operation of this name of `CoreFilepoolProvider`. */
    extractDownloadableFilesFromHtml(_html: string): string[] {
        throw new Error('Not built yet.');
    }

    extractUrlsFromCSS(_code: string): string[] {
        throw new Error('Not built yet.');
    }

    moveChildren(_oldParent: Node, _newParent: Node, _prepend = false): Node[] {
        throw new Error('Not built yet.');
    }

    /** Resolves when all images inside have loaded or failed, with whether there was any to wait for. */
    waitForImages(_element: HTMLElement): Promise<boolean> {
        throw new Error('Not built yet.');
    }

    treatAnchors(_container: Element): void {
        throw new Error('Not built yet.');
    }

    handleBootstrapTooltips(_element: HTMLElement): void {
        throw new Error('Not built yet.');
    }

    viewImage(
        _image: string,
        _title?: string | null,
        _component?: string,
        _componentId?: string | number,
        _fullScreen = false,
    ): void {
        throw new Error('Not built yet.');
    }

    openInBrowser(_url: string): void {
        throw new Error('Not built yet.');
    }
}

export class CoreDomUtils extends makeSingleton(CoreDomUtilsProvider) {}
