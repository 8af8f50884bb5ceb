/** Takes out the lines that sites draw with hyphens in plain texts. */
export function removeRules(text: string): string {
    return text.replace(/-{4,}/g, '');
}
