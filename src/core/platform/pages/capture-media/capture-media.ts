import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnDestroy,
    signal,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreChronoComponent } from '@components/chrono/chrono';
import { CoreIconComponent } from '@components/icon/icon';
import { FileEntry } from '@device/files';
import { DeviceCaptureFailure, DeviceMediaCapture, DeviceMediaFile } from '@device/media-capture';
import { DeviceWakefulness } from '@device/wakefulness';
import { CoreFileProvider } from '@providers/file';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { promiseWorks } from '@providers/utils/promises';
import { sum } from '@singletons/array';

import type { CoreCaptureType } from '../../providers/capture-helper';
import { SignalDrawing } from './signal-drawing';

const DEFAULT_QUALITY = 0.92;
/** Of a picture that is made smaller, in pixels. Less shows nothing. */
const SMALLEST_SIDE = 100;
/** How long the first picture of a camera may take, shown or recorded, in milliseconds. */
const CAMERA_TIMEOUT = 10_000;

const titles = { audio: 'core.captureaudio', video: 'core.capturevideo', image: 'core.captureimage' };
/** Without a wish, browsers give a small picture, in which nobody can read a page of homework. */
const pictureSize = { width: { ideal: 3840 }, height: { ideal: 2160 } };

/**
 * Takes a picture or records sound or film with the camera and microphone of a browser. Closes with the file, or with a
 * `DeviceCaptureFailure`.
 */
@Component({
    selector: 'page-core-platform-capture-media',
    templateUrl: './capture-media.html',
    styleUrl: './capture-media.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreChronoComponent,
        CoreIconComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonFooter,
        IonHeader,
        IonSpinner,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CorePlatformCaptureMediaPage implements OnDestroy {
    readonly type = input.required<CoreCaptureType>();
    readonly mimetype = input<string>();
    readonly extension = input<string>();
    readonly facingMode = input<'user' | 'environment'>();
    /** Of a picture, 0 to 1. */
    readonly quality = input<number>();
    readonly returnDataUrl = input<boolean>();
    /** The longest recording, in milliseconds. */
    readonly maxTime = input<number>();
    /** The largest recording or picture, in bytes. */
    readonly maxSize = input<number>();

    private readonly kind = computed(() => {
        const type = this.type();

        return type === 'captureimage' ? 'image' : type;
    });
    protected readonly title = computed(() => titles[this.kind()]);
    protected readonly isVideo = computed(() => this.kind() === 'video');
    protected readonly isAudio = computed(() => this.kind() === 'audio');
    protected readonly isImage = computed(() => this.kind() === 'image');
    protected readonly readyToCapture = signal(false);
    protected readonly isCapturing = signal(false);
    /** Whether the end of the recording is still on its way. */
    protected readonly isStopping = signal(false);
    protected readonly hasCaptured = computed(() => !!this.preview());
    protected readonly resetChrono = signal(false);
    /** The address of what was captured, to look at it or listen to it. */
    protected readonly preview = signal('');

    readonly modal = inject<CoreModalRef<string | DeviceMediaFile[] | DeviceCaptureFailure>>(CoreModalRef);
    private readonly files = inject(CoreFileProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly wakefulness = inject(DeviceWakefulness);
    private readonly streamVideo = viewChild<ElementRef<HTMLVideoElement>>('streamVideo');
    private readonly streamAudio = viewChild<ElementRef<HTMLCanvasElement>>('streamAudio');

    private stream?: MediaStream;
    private recorder?: MediaRecorder;
    private drawing?: SignalDrawing;
    private pieces: Blob[] = [];
    private lastWait?: ReturnType<typeof setTimeout>;
    private mediaBlob?: Blob;
    private isClosed = false;

    constructor() {
        afterNextRender(() => void this.prepare());
    }

    ngOnDestroy(): void {
        this.isClosed = true;
        this.stopStream();
        URL.revokeObjectURL(this.preview());
    }

    /** Nobody is to lose a recording by a touch of the back button. */
    async ionViewCanLeave(): Promise<boolean> {
        if (this.isClosed || this.isImage() || !(this.isCapturing() || this.hasCaptured())) {
            return true;
        }

        return this.confirm('core.platform.confirmlosecapture');
    }

    protected cancel(): void {
        this.fail(DeviceMediaCapture.CAPTURE_NO_MEDIA_FILES, 'Canceled.');
    }

    /** The one big button: takes the picture, or starts and stops the recording. */
    protected async actionClicked(): Promise<void> {
        // A second tap would begin anew, and lose what was recorded.
        if (this.isStopping() || this.hasCaptured()) {
            return;
        }
        if (this.isImage()) {
            await this.takePicture();
        } else if (this.isCapturing()) {
            this.stopCapturing();
        } else {
            try {
                // Piece by piece, so that a long film does not have to fit into the memory.
                this.recorder?.start(200);
                void this.wakefulness.during(() => new Promise((stopped) => this.recorder?.addEventListener('stop', stopped)));
            } catch (error) {
                this.fail(-1, this.explain(error));

                return;
            }
            this.resetChrono.set(false);
            this.isCapturing.set(true);
        }
    }

    protected stopCapturing(): void {
        this.isCapturing.set(false);
        this.isStopping.set(true);
        this.drawing?.stop();
        this.stopRecorder();
        // Some browsers offer to record a film, and then give nothing.
        this.lastWait = setTimeout(() => this.recorder?.stop(), CAMERA_TIMEOUT);
    }

    protected async discard(): Promise<void> {
        if (!this.isImage() && !(await this.confirm('core.platform.confirmcaptureagain'))) {
            return;
        }
        this.keep(undefined);
        this.resetChrono.set(true);
        if (this.stream?.getTracks().every(({ readyState }) => readyState === 'live')) {
            this.drawing?.start();
        } else {
            void this.prepare();
        }
    }

    protected async done(): Promise<void> {
        const blob = this.mediaBlob;
        if (!blob) {
            await this.dom.showErrorModal('core.platform.nothingcaptured', true);

            return;
        }

        const loading = this.dom.showModalLoading();
        try {
            if (this.returnDataUrl()) {
                await this.close(await this.files.readFileData(blob, CoreFileProvider.FORMATDATAURL));

                return;
            }
            const entry = await this.files.writeFileDataInFile(blob, await this.getPath());
            await this.close(this.type() === 'image' ? entry.toURL() : [await this.describe(entry)]);
        } catch (error) {
            await this.dom.showErrorModal(error);
        } finally {
            loading.dismiss();
        }
    }

    private async prepare(): Promise<void> {
        this.readyToCapture.set(false);
        this.stopStream();
        try {
            const stream = await navigator.mediaDevices.getUserMedia({
                video: !this.isAudio() && {
                    facingMode: this.facingMode() ?? 'environment',
                    ...(this.isImage() ? pictureSize : {}),
                },
                audio: !this.isImage(),
            });
            this.stream = stream;
            if (this.isClosed) {
                // The user did not wait for it.
                this.stopStream();

                return;
            }

            stream.getTracks().forEach((track) => (track.onended = () => this.findOtherDevice()));
            if (!this.isImage()) {
                this.recorder = this.createRecorder(stream);
            }
            if (this.isAudio()) {
                this.drawing = new SignalDrawing(stream, this.streamAudio()!.nativeElement);
                this.drawing.start();
            } else {
                await this.showStream(stream);
            }
            this.readyToCapture.set(true);
        } catch (error) {
            this.fail(-1, this.explain(error));
        }
    }

    /** Somebody pulled the plug. What was captured until then stays; without anything, another camera or microphone may do. */
    private findOtherDevice(): void {
        if (!this.isClosed && !this.isCapturing() && !this.isStopping() && !this.hasCaptured()) {
            void this.prepare();
        }
    }

    /** Lets the camera and the microphone go. */
    private stopStream(): void {
        this.stream?.getTracks().forEach((track) => {
            track.onended = null;
            track.stop();
        });
        this.drawing?.close();
        this.drawing = undefined;
    }

    private createRecorder(stream: MediaStream): MediaRecorder {
        const recorder = new MediaRecorder(stream, { mimeType: this.mimetype() });
        recorder.ondataavailable = ({ data }) => {
            if (data.size) {
                this.pieces.push(data);
            }
            if (this.isCapturing() && this.isNearlyFull()) {
                const limit = this.text.bytesToSize(this.maxSize());
                void this.dom.showAlert(undefined, this.translate.instant('core.maxfilesize', { $a: limit }));
                this.stopCapturing();
            } else if (this.isStopping()) {
                this.stopRecorder();
            }
        };
        recorder.onstop = () => {
            clearTimeout(this.lastWait);
            if (this.isStopping() && !this.pieces.length) {
                this.fail(-1, '');

                return;
            }
            // It also stops by itself, when somebody pulls the plug.
            this.isCapturing.set(false);
            this.isStopping.set(false);
            if (!this.isClosed && this.pieces.length) {
                this.keep(new Blob(this.pieces, { type: recorder.mimeType }));
            }
            this.pieces = [];
            this.findOtherDevice();
        };

        return recorder;
    }

    /** Whether one more piece might be too much for the site: nothing of the recording could be handed in. */
    private isNearlyFull(): boolean {
        const sizes = this.pieces.map(({ size }) => size);
        const largest = sizes.reduce((one, other) => Math.max(one, other), 0);

        // Another one comes when it stops.
        return sum(sizes) + 2 * largest > (this.maxSize() ?? Infinity);
    }

    /** Slow devices need a while for the first picture of a film. Stopped before that, they give nothing at all. */
    private stopRecorder(): void {
        if (this.pieces.length && this.recorder?.state === 'recording') {
            this.recorder.stop();
        }
    }

    /** Completes when the camera shows something. */
    private async showStream(stream: MediaStream): Promise<void> {
        const video = this.streamVideo()!.nativeElement;
        await new Promise<void>((resolve, reject) => {
            const timer = setTimeout(() => reject(this.translate.instant('core.platform.errorwebcam')), CAMERA_TIMEOUT);
            video.onloadeddata = () => {
                clearTimeout(timer);
                resolve();
            };
            video.srcObject = stream;
        });
    }

    private async takePicture(): Promise<void> {
        const picture = await createImageBitmap(this.streamVideo()!.nativeElement);
        const loading = this.dom.showModalLoading();
        try {
            this.keep((await this.drawWithin(picture, this.maxSize() ?? Infinity)) ?? undefined);
        } finally {
            picture.close();
            loading.dismiss();
        }
    }

    /** Makes the picture as large as the site takes it. */
    private async drawWithin(picture: ImageBitmap, maxSize: number): Promise<Blob | null> {
        const canvas = document.createElement('canvas');
        for (let scale = 1; ;) {
            canvas.width = Math.round(picture.width * scale);
            canvas.height = Math.round(picture.height * scale);
            const context = canvas.getContext('2d')!;
            context.imageSmoothingQuality = 'high';
            context.drawImage(picture, 0, 0, canvas.width, canvas.height);
            const blob = await new Promise<Blob | null>((resolve) =>
                canvas.toBlob(resolve, this.mimetype(), this.quality() || DEFAULT_QUALITY),
            );
            if (!blob || blob.size <= maxSize || Math.min(canvas.width, canvas.height) < SMALLEST_SIDE) {
                return blob;
            }
            // The size follows the area, nearly.
            scale *= 0.95 * Math.sqrt(maxSize / blob.size);
        }
    }

    private keep(blob: Blob | undefined): void {
        URL.revokeObjectURL(this.preview());
        this.mediaBlob = blob;
        this.preview.set(blob ? URL.createObjectURL(blob) : '');
    }

    private getPath(): Promise<string> {
        // Without a wish, a recorder chooses its own format, and a canvas makes PNG.
        const extension = this.extension() || this.mimetypes.getExtension(this.mediaBlob?.type) || '';
        const name = `${this.kind()}_${this.time.readableTimestamp()}.${extension}`;

        return this.files
            .getUniqueNameInFolder(CoreFileProvider.TMPFOLDER, name)
            .then((unique) => `${CoreFileProvider.TMPFOLDER}/${unique}`);
    }

    private async describe(entry: FileEntry): Promise<DeviceMediaFile> {
        const { modificationTime, size } = await this.files.getMetadata(entry);

        return {
            name: entry.name,
            fullPath: entry.toURL(),
            type: this.mimetypes.getMimeType(this.mimetypes.getFileExtension(entry.name)) ?? '',
            lastModifiedDate: modificationTime,
            size,
        };
    }

    private confirm(key: string): Promise<boolean> {
        return promiseWorks(this.dom.showConfirm(this.translate.instant(key)));
    }

    private explain(error: unknown): string {
        const { name, message } = error as Partial<Error>;
        const keys: Record<string, string> = {
            NotAllowedError: 'core.platform.errorcapturenotallowed',
            NotFoundError: 'core.platform.errornocapturedevice',
            NotReadableError: 'core.platform.errorcapturebusy',
        };

        return name && keys[name] ? this.translate.instant(keys[name]) : message || String(error);
    }

    private fail(code: number, message: string): void {
        void this.close({ code, message } satisfies DeviceCaptureFailure);
    }

    private async close(result: string | DeviceMediaFile[] | DeviceCaptureFailure): Promise<void> {
        const isFailure = typeof result === 'object' && !Array.isArray(result);
        if (this.isClosed || (isFailure && !(await this.ionViewCanLeave()))) {
            return;
        }
        // From here on the page lets itself be closed.
        this.isClosed = true;
        await this.modal.dismiss(result);
    }
}
