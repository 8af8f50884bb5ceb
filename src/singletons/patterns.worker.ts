import type { PatternQuestion } from './patterns';

addEventListener('message', ({ data: [source, flags, texts] }: MessageEvent<PatternQuestion>) => {
    postMessage('begun');
    // To the last match: the first may be quick to find, and the next one never.
    const pattern = new RegExp(source, flags.includes('g') ? flags : `${flags}g`);
    postMessage(texts.filter((text) => [...text.matchAll(pattern)].length).length > 0);
});
