/*
 * Computes the sound of a bell as a mono WAV file with 8 bits a sample, once, while the module
 * loads. wav() writes a header of 44 bytes and then asks a function for the level at each moment;
 * the strokes are decaying tones, added up.
 */
import type { Attachment } from './build.ts';

const rate = 8000;

/** A sound of so many seconds, from a function of the time that gives -1 to 1. */
function wav(name: string, seconds: number, at: (time: number) => number): Attachment {
    const length = Math.round(seconds * rate);
    const content = Buffer.alloc(44 + length);
    content.write('RIFF', 0);
    content.writeUInt32LE(36 + length, 4);
    content.write('WAVEfmt ', 8);
    content.writeUInt32LE(16, 16);
    content.writeUInt16LE(1, 20);
    content.writeUInt16LE(1, 22);
    content.writeUInt32LE(rate, 24);
    content.writeUInt32LE(rate, 28);
    content.writeUInt16LE(1, 32);
    content.writeUInt16LE(8, 34);
    content.write('data', 36);
    content.writeUInt32LE(length, 40);
    for (let i = 0; i < length; i++) {
        // Samples of 8 bits are unsigned with silence at 128. Clamping first keeps the result
        // between 8 and 248, so overlapping strokes cannot wrap round.
        content[44 + i] = Math.round(128 + 120 * Math.max(-1, Math.min(1, at(i / rate))));
    }

    return { name, mimetype: 'audio/wav', content };
}

/**
 * Before its stroke a bell must be silent, or the decay would turn into growth for negative times.
 */
const bell = (time: number, pitch: number): number =>
    time < 0
        ? 0
        : Math.exp(-time * 1.6) *
          (0.5 * Math.sin(2 * Math.PI * pitch * time) + 0.25 * Math.sin(2 * Math.PI * pitch * 2.76 * time));

/** Four strokes of a ship's bell. */
export const shipsBell = wav('ships-bell.wav', 5, (time) =>
    [0, 0.7, 2.2, 2.9].reduce((sum, start) => sum + bell(time - start, 660), 0),
);
