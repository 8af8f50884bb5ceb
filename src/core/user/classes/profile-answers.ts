/** What the site said about entries of profiles, until it may say something else. */
export class CoreUserProfileAnswers<Key extends string | number> {
    private answers = new Map<Key, boolean>();

    /** @param ask Gives nothing while nobody can know. That, and a failure, is asked again. */
    async find(key: Key, ask: () => Promise<boolean | undefined>): Promise<boolean> {
        // An answer that arrives after it was forgotten is of no more use to others.
        const { answers } = this;
        const answer = answers.get(key) ?? (await ask());
        if (answer !== undefined) {
            answers.set(key, answer);
        }

        return !!answer;
    }

    /** @param key All of them if there is none. */
    forget(key?: Key): void {
        this.answers = new Map([...this.answers].filter(([known]) => key !== undefined && known !== key));
    }
}
