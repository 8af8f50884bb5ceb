import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';

import { CoreFileUploaderHandler, CoreFileUploaderHandlerData } from '../providers/delegate';
import { CoreFileUploaderHelperProvider } from '../providers/fileuploader-helper';

/** What sound and film that are recorded now have in common. */
abstract class RecordingHandler implements CoreFileUploaderHandler {
    abstract readonly name: string;
    abstract readonly priority: number;
    protected abstract readonly kind: 'audio' | 'video';
    /** What iOS records, whatever is asked for. */
    protected abstract readonly iosType: string;
    protected abstract readonly icon: string;

    private readonly app = inject(CoreAppProvider);
    private readonly helper = inject(CoreFileUploaderHelperProvider);

    isEnabled(): boolean {
        return this.app.isMobile() || (this.app.canGetUserMedia() && this.app.canRecordMedia());
    }

    getSupportedMimetypes(mimetypes: string[]): string[] {
        if (this.app.isIOS()) {
            return mimetypes.filter((type) => type === this.iosType);
        }

        // What an Android device records is not known before.
        const canRecord = (type: string) =>
            this.app.isAndroid() || (this.app.canRecordMedia() && MediaRecorder.isTypeSupported(type));

        return mimetypes.filter((type) => type.startsWith(`${this.kind}/`) && canRecord(type));
    }

    getData(): CoreFileUploaderHandlerData {
        return {
            title: `core.fileuploader.${this.kind}`,
            class: `core-fileuploader-${this.kind}-handler`,
            icon: this.icon,
            action: async (maxSize, upload, _allowOffline, mimetypes) => ({
                treated: true,
                result: await this.helper.uploadAudioOrVideo(this.kind === 'audio', maxSize, upload, mimetypes),
            }),
        };
    }
}

@Service()
export class CoreFileUploaderAudioHandler extends RecordingHandler {
    readonly name = 'CoreFileUploaderAudio';
    readonly priority = 1600;
    protected readonly kind = 'audio';
    protected readonly iosType = 'audio/wav';
    protected readonly icon = 'mic';
}

@Service()
export class CoreFileUploaderVideoHandler extends RecordingHandler {
    readonly name = 'CoreFileUploaderVideo';
    readonly priority = 1400;
    protected readonly kind = 'video';
    protected readonly iosType = 'video/quicktime';
    protected readonly icon = 'videocam';
}
