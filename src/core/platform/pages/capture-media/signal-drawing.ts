const SAMPLES = 1024;
/** What a sample is when there is no sound. */
const SILENCE = 128;

/** Draws what a microphone hears, as a line. */
export class SignalDrawing {
    private readonly audio = new AudioContext();
    private readonly analyser: AnalyserNode;
    private readonly samples = new Uint8Array(SAMPLES);
    private isRunning = false;

    constructor(
        stream: MediaStream,
        private readonly canvas: HTMLCanvasElement,
    ) {
        // Nothing follows the analyser, so the sound is not played.
        this.analyser = new AnalyserNode(this.audio, { fftSize: SAMPLES * 2 });
        this.audio.createMediaStreamSource(stream).connect(this.analyser);
    }

    start(): void {
        if (!this.isRunning) {
            this.isRunning = true;
            this.follow(false);
        }
    }

    stop(): void {
        this.isRunning = false;
    }

    close(): void {
        this.stop();
        void this.audio.close();
    }

    /** Every second frame is enough for the eye. */
    private follow(draws: boolean): void {
        if (!this.isRunning) {
            return;
        }
        if (draws) {
            this.draw();
        }
        requestAnimationFrame(() => this.follow(!draws));
    }

    private draw(): void {
        const { canvas, samples } = this;
        const context = canvas.getContext('2d')!;
        this.analyser.getByteTimeDomainData(samples);

        context.clearRect(0, 0, canvas.width, canvas.height);
        context.beginPath();
        samples.forEach((sample, index) =>
            context.lineTo((index * canvas.width) / SAMPLES, ((sample / SILENCE) * canvas.height) / 2),
        );
        context.lineWidth = 2;
        context.strokeStyle = getComputedStyle(canvas).color;
        context.stroke();
    }
}
