import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    input,
    OnDestroy,
    output,
    signal,
    untracked,
    viewChild,
    ViewEncapsulation,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { isStoredFileUrl } from '@device/stored-files';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLinkDirective } from '@directives/link';
import { CoreFileProvider } from '@providers/file';
import {
    CorePackageFailure,
    CorePackageFiles,
    CorePackageInterface,
    CorePackagePlayer,
    CorePlayedPackage,
} from '@providers/package-player/package-player';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { describeError, maskSecrets } from '@providers/utils/secrets';
import { CoreIframeUtilsProvider } from '@providers/utils/iframe';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { FRAME_ENDED } from '@singletons/frame-floods';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { confineEmbedded } from '@singletons/html/frames';
import { whenInPage } from '@singletons/in-page';
import { CoreWindow } from '@providers/window';

/** How much of an address people see before they open it: enough to know it by, and the buttons stay on screen. */
const SHOWN_ADDRESS = 200;

const FAILURES: Record<CorePackageFailure, string> = {
    blocked: 'core.packageblocked',
    other: 'core.errorloadingcontent',
    unreachable: 'core.packageunreachable',
};

/** Shows a page of the web inside a screen, or a stored one with the package around it. */
@Component({
    selector: 'core-iframe',
    templateUrl: './iframe.html',
    styleUrl: './iframe.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    // The frame is made by hand, as some of its attributes must be there before its address.
    encapsulation: ViewEncapsulation.None,
    imports: [CoreLinkDirective, CoreLoadErrorComponent, IonButton, IonSpinner, TranslatePipe],
})
export class CoreIframeComponent implements OnDestroy {
    /** After this time a page that has told nothing is shown as it is, in milliseconds. */
    static readonly IFRAME_TIMEOUT = 15000;

    /** After this time people are told that a page has not come yet, in milliseconds. */
    static readonly UNEXPLAINED_TIME = 5000;

    readonly src = input<string>();
    /** A package that is put together as it is read, in place of an address. */
    readonly package = input<CorePackageFiles>();
    readonly iframeWidth = input<string | number>();
    readonly iframeHeight = input<string | number>();
    readonly allowFullscreen = input<unknown>();
    /** What a stored package may call while it plays. */
    readonly packageInterface = input<CorePackageInterface>();
    /** The frame, at each of its loads. */
    readonly loaded = output<HTMLIFrameElement>();
    /** How high the content of a package is, in pixels, where it grows with that. */
    readonly contentHeight = output<number>();
    /** A package wants to listen to the user, which it may not. */
    readonly microphoneWanted = output();

    protected readonly url = signal('');
    protected readonly loading = signal(false);
    /** Whether the server of the page keeps people waiting for any of it. */
    protected readonly isUnanswered = signal(false);
    /** Whether it had to end: another package plays in its place, or it kept the app from working. */
    protected readonly hasEnded = signal(false);
    /** The address of a page that no frame shows here; empty if one does. */
    protected readonly link = signal('');
    /** Why a package does not play; empty if it does. */
    protected readonly failure = signal('');
    /** Whether nothing is left here that people could lose. */
    readonly isOver = computed(() => !!this.failure() || this.hasEnded());
    protected readonly width = computed(() => this.dom.formatPixelsSize(this.iframeWidth()) || '100%');
    protected readonly height = computed(() => this.dom.formatPixelsSize(this.iframeHeight()) || '100%');

    private readonly translate = inject(TranslateService);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly frames = inject(CoreIframeUtilsProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly player = inject(CorePackagePlayer);
    private readonly sites = inject(CoreSitesProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreIframe');
    private readonly getNav = injectOpeningNav();
    private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');

    private frame?: HTMLIFrameElement;
    private played?: CorePlayedPackage;
    private timers: ReturnType<typeof setTimeout>[] = [];

    /** What is around a frame that fills its screen. */
    private around: Element[] = [];

    constructor() {
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        // What is inside a screen that still loads is made, but stands nowhere yet.
        void whenInPage(host).then(() => {
            if (host.classList.contains('core-fills-screen') && host.closest('ion-content')) {
                for (
                    let element = host.parentElement;
                    element && element.localName !== 'ion-content';
                    element = element.parentElement
                ) {
                    element.classList.add('core-around-frame');
                    this.around.push(element);
                }
            }
        });
        effect(() => {
            const src = this.src();
            void untracked(() => this.prepare(src));
        });
        // Without an address a frame would load the app into itself.
        effect(() => {
            const shown = this.package() ?? this.url();
            const box = this.box().nativeElement;
            untracked(() => this.show(shown, box));
        });
    }

    ngOnDestroy(): void {
        this.around.forEach((element) => element.classList.remove('core-around-frame'));
        this.stopWaiting();
        this.played?.dispose();
        // A package that is still being started ends then too.
        this.frame = undefined;
    }

    /** Lets a stored package end its work, for screens that wait for it before they are left. */
    async close(): Promise<void> {
        await this.played?.close();
        this.played = undefined;
    }

    protected playAgain(): void {
        this.show(this.package() ?? this.url(), this.box().nativeElement);
    }

    private async prepare(src: string | undefined): Promise<void> {
        const wanted = this.urls.getYoutubeEmbedUrl(src) || src || '';
        const address = await this.frames.findFrameAddress(wanted);
        if (src !== this.src()) {
            return;
        }

        this.link.set(address ? '' : wanted);
        const url = address && this.files.convertFileSrc(address);
        if (url && !CoreHtmlCleaner.isSafeFrameUrl(url)) {
            this.logger.warn('Not shown in a frame:', maskSecrets(url));
            this.url.set('');

            return;
        }
        this.url.set(url);
    }

    private show(shown: string | CorePackageFiles, box: HTMLElement): void {
        // What may call something is a package, whatever its first page is.
        const isPlayed =
            typeof shown !== 'string' || this.player.isPlayable(shown) || (!!this.packageInterface() && isStoredFileUrl(shown));
        const address = isPlayed ? undefined : shown;
        if (this.frame?.isConnected && address && !this.played) {
            setAddress(this.frame, address);

            return;
        }
        this.stopWaiting();
        this.played?.dispose();
        this.played = undefined;
        this.hasEnded.set(false);
        this.failure.set('');
        this.frame?.remove();
        this.frame = shown ? this.createFrame() : undefined;
        if (this.frame && address === undefined) {
            void this.play(this.frame, shown, box);
        } else if (this.frame && address) {
            setAddress(this.frame, address);
            this.listen(this.frame);
            box.prepend(this.frame);
            this.frames.treatFrame(this.frame, false, this.getNav());
        }
    }

    private createFrame(): HTMLIFrameElement {
        const frame = document.createElement('iframe');
        frame.className = 'core-iframe';
        frame.addEventListener(FRAME_ENDED, () => this.showEnded());
        frame.title = this.translate.instant('core.embeddedcontent');
        if (this.utils.isTrueOrOne(this.allowFullscreen())) {
            frame.setAttribute('allowfullscreen', 'allowfullscreen');
        }

        return frame;
    }

    private showEnded(): void {
        this.stopWaiting();
        this.hasEnded.set(true);
    }

    private async play(frame: HTMLIFrameElement, shown: string | CorePackageFiles, box: HTMLElement): Promise<void> {
        this.loading.set(true);
        const showLoaded = () => {
            this.stopWaiting();
            this.loaded.emit(frame);
        };
        const onError = (reason: string, kind: CorePackageFailure = 'other') => {
            this.logger.error('A package cannot be played.', reason);
            if (this.frame === frame) {
                this.stopWaiting();
                this.played?.dispose();
                this.played = undefined;
                frame.remove();
                this.failure.set(this.translate.instant(FAILURES[kind]));
            }
        };
        try {
            const played = await this.player.play(frame, shown, {
                packageInterface: this.packageInterface(),
                onLoad: showLoaded,
                onHeight: (height) => this.contentHeight.emit(height),
                onMicrophone: () => this.microphoneWanted.emit(),
                onError,
                onReplaced: () => this.showEnded(),
                onOpen: (link) => this.leavePackage(link),
            });
            if (this.frame === frame) {
                this.played = played;
                box.prepend(frame);
                this.timers = [
                    setTimeout(
                        () => this.isUnanswered.set(this.loading() && isEmpty(frame)),
                        CoreIframeComponent.UNEXPLAINED_TIME,
                    ),
                ];
            } else {
                played.dispose();
            }
        } catch (error) {
            onError(describeError(error));
        }
    }

    /**
     * Opens a page in the user's name, maybe one that does something as soon as it is open. So people see first where it leads: a
     * package can have them tap on anything.
     */
    private async leavePackage(link: string): Promise<void> {
        const { protocol, host, pathname, search } = new URL(link);
        const address = `${protocol}//${host}${pathname}${search}`;
        try {
            await this.dom.showConfirm(
                address.length > SHOWN_ADDRESS ? `${address.slice(0, SHOWN_ADDRESS)}…` : address,
                this.translate.instant('core.openaddress'),
                this.translate.instant('core.open'),
            );
        } catch (error) {
            await this.dom.showErrorModal(error);

            return;
        }
        // A file may take minutes, and the package can be used meanwhile.
        CoreWindow.open(link, undefined, { navCtrl: this.getNav(), tapped: this.frame }).catch((error: unknown) =>
            this.dom.showErrorModal(error),
        );
    }

    private listen(frame: HTMLIFrameElement): void {
        this.loading.set(!this.urls.isLocalFileUrl(frame.src));

        frame.addEventListener('load', () => {
            this.stopWaiting();
            this.loaded.emit(frame);
        });
        frame.addEventListener('error', () => {
            this.stopWaiting();
            void this.dom.showErrorModal('core.errorloadingcontent', true);
        });

        if (this.loading()) {
            this.timers = [
                setTimeout(
                    () => this.isUnanswered.set(this.loading() && (isEmpty(frame) || !!this.sites.getCurrentSite()?.isSilent())),
                    CoreIframeComponent.UNEXPLAINED_TIME,
                ),
                setTimeout(() => {
                    this.loading.set(false);
                    this.isUnanswered.set(isEmpty(frame));
                }, CoreIframeComponent.IFRAME_TIMEOUT),
            ];
        }
    }

    private stopWaiting(): void {
        this.timers.forEach((timer) => clearTimeout(timer));
        this.loading.set(false);
        this.isUnanswered.set(false);
    }
}

/** Until something of the page has come, the frame holds the empty document that it was made with. */
const isEmpty = (frame: HTMLIFrameElement) => frame.contentDocument?.URL === 'about:blank';

/** A page of the web must not take the place of the app. What is stored cannot, and the browser's PDF viewer refuses a sandbox. */
function setAddress(frame: HTMLIFrameElement, url: string): void {
    if (isStoredFileUrl(url)) {
        frame.removeAttribute('sandbox');
    } else {
        confineEmbedded(frame);
    }
    frame.src = url;
}
