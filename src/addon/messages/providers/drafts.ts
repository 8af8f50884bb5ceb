import { Service } from '@angular/core';

/** What the user has begun to write, while another conversation or screen is open. */
@Service()
export class AddonMessagesDrafts {
    private readonly texts = new Map<string, string>();

    /** @param id What tells the conversation from others of the account. */
    keep(siteId: string, id: string, text: string): void {
        if (id && text.trim()) {
            this.texts.set(`${siteId}#${id}`, text);
        }
    }

    /** Gives what was kept, and forgets it. */
    take(siteId: string, id: string): string {
        const text = this.texts.get(`${siteId}#${id}`) ?? '';
        this.texts.delete(`${siteId}#${id}`);

        return text;
    }
}
