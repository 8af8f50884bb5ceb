import { expect, it } from 'vitest';

import { type BuiltScript, divideIntoParts } from './parts.ts';

const partWith = (parts: string[][], name: string) => parts.findIndex((names) => names.includes(name));

it('joins small scripts that come together, and spares people large ones that they do not need', () => {
    const scripts: BuiltScript[] = [
        { name: 'forum', size: 200_000, needs: ['list', 'row'], area: 'forum' },
        { name: 'chat', size: 200_000, needs: ['list', 'row'], area: 'chat' },
        { name: 'about', size: 4000, needs: [], area: 'settings' },
        { name: 'sounds', size: 3000, needs: [], area: 'settings' },
        { name: 'list', size: 3000, needs: ['row'] },
        { name: 'row', size: 1000, needs: [] },
    ];

    expect(divideIntoParts(scripts).map((names) => names.sort().join())).toEqual(['list,row', 'about,sounds', 'forum', 'chat']);
});

it('lets no two parts wait for each other, however much scripts need each other', () => {
    // Always the same, and without any order.
    let state = 1;
    const random = () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
    const scripts: BuiltScript[] = [];
    for (let index = 0; index < 150; index++) {
        const direct = scripts.filter(() => random() < 0.02);
        scripts.push({
            name: `${index}`,
            size: 100 + random() * 30_000,
            needs: [...new Set(direct.flatMap(({ name, needs }) => [name, ...needs]))],
            area: random() < 0.6 ? `area${Math.floor(random() * 20)}` : undefined,
        });
    }
    const parts = divideIntoParts(scripts);

    expect(parts.flat().sort()).toEqual(scripts.map(({ name }) => name).sort());
    expect(parts.length).toBeLessThan(100);
    for (const { name, needs } of scripts) {
        needs.forEach((needed) => expect(partWith(parts, needed)).toBeLessThanOrEqual(partWith(parts, name)));
    }
});
