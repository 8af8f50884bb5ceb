export class CoreArray {
    static contains<T>(arr: readonly T[], item: T): boolean {
        return arr.indexOf(item) !== -1;
    }

    /** The elements of the inner lists, one level deep. */
    static flatten<T>(arr: readonly (readonly T[])[]): T[] {
        return arr.flat() as T[];
    }

    /** A copy without the first element that is the given one. */
    static withoutItem<T>(arr: readonly T[], item: T): T[] {
        const index = arr.indexOf(item);

        return index === -1 ? [...arr] : arr.toSpliced(index, 1);
    }
}

export const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0);
