/** Has a mock tell how many of its calls were under way at the same time. */
export function countAtOnce<Params extends unknown[], Answer>(answer: (...params: Params) => Answer) {
    let running = 0;
    const counted = async (...params: Params): Promise<Answer> => {
        counted.most = Math.max(counted.most, ++running);
        await new Promise((resolve) => setTimeout(resolve));
        running--;

        return answer(...params);
    };
    counted.most = 0;

    return counted;
}
