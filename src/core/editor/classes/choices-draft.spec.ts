import { findValidChoices } from './choices-draft';

describe('findValidChoices', () => {
    it('brings back what nobody else has changed', () => {
        const start = { grade: 5, weight: '1', group: null };

        expect(findValidChoices({ grade: { value: 7, start: 4 }, weight: { value: 2, start: 1 } }, start)).toEqual({ weight: 2 });
    });
});
