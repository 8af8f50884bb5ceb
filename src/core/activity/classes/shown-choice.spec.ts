import { signal } from '@angular/core';

import { CoreSiteReader } from '@providers/site/reader';

import { CoreCourseShownChoice } from './shown-choice';

describe('The choice that a screen shows', () => {
    it('is the last one that could be loaded, however many were chosen since', async () => {
        const chosen = signal(0);
        const shown: string[] = [];
        const group = new CoreCourseShownChoice({ reader: new CoreSiteReader() }, chosen);
        const load = (id: number, answer: Promise<string>) => {
            chosen.set(id);

            return group.load(
                () => answer,
                (text) => shown.push(text),
            );
        };
        await load(1, Promise.resolve('one'));

        const [two, three] = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
        const loads = Promise.allSettled([load(2, two.promise), load(3, three.promise)]);
        two.resolve('two');
        three.reject(new Error());
        expect((await loads).map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
        expect([chosen(), shown]).toEqual([1, ['one']]);
    });
});
