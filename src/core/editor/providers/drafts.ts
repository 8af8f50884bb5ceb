import { inject, Service } from '@angular/core';
import type { AbstractControl } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';

import { endSentForm } from '@navigation/unsaved-form';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFormRef } from '@providers/utils/dom-types';

import type { CoreEditorDraftKeeper } from '../classes/draft-keeper';
import { beginsWith } from './editor-offline';

/** What people are told of a text on the site that is newer than the one they write on. */
export const NEWER_TEXT = 'core.course.warningmanualcompletionmodified';

/** Lets what was written be sent together with its drafts. */
@Service()
export class CoreEditorDrafts {
    /** Messages that arrived and that nothing but a draft held. */
    readonly arrived = new Subject<{ sender: object; address?: string; text: string }>();

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly keepers = new Set<CoreEditorDraftKeeper>();
    /** What is on its way back to open forms, and the element that will show it. */
    private readonly returning = new Map<Promise<unknown>, Element>();

    /** Makes the draft of an open editor known. Gives the operation that ends it. */
    add(keeper: CoreEditorDraftKeeper): () => void {
        this.keepers.add(keeper);

        return () => this.keepers.delete(keeper);
    }

    /** Whether what a control of an open form holds is kept as a draft. */
    keeps(control: AbstractControl): boolean {
        return [...this.keepers].some((keeper) => keeper.keeps(control));
    }

    /** Has whoever saves the form around an element wait until what was begun there is back. */
    noteReturn(element: Element, returning: Promise<unknown>): void {
        this.returning.set(returning, element);
        void Promise.allSettled([returning]).then(() => this.returning.delete(returning));
    }

    /**
     * Completes when all that was begun in a form before is back. To be awaited before the form is read: what comes later would go with the
     * drafts, and be nowhere.
     */
    async allBack(form: CoreFormRef): Promise<void> {
        const find = () => [...this.returning].filter(([, element]) => form?.nativeElement.contains(element));
        for (let found = find(); found.length; found = find()) {
            await Promise.allSettled(found.map(([returning]) => returning));
        }
    }

    /** Asks whoever is about to save an older text in the place of a newer one. Fails if they do not want that. */
    async confirmOlder(form: CoreFormRef): Promise<void> {
        if ([...this.keepers].some((keeper) => keeper.isIn(form?.nativeElement) && keeper.isOlder())) {
            const [news, question] = [NEWER_TEXT, 'core.areyousure'].map((key): string => this.translate.instant(key));
            await this.domUtils.showConfirm(news, question);
        }
    }

    /** Keeps all that stands in a form again, if it was given up. */
    takeUpForm(form?: HTMLFormElement | null): void {
        for (const keeper of form ? this.keepers : []) {
            if (keeper.isIn(form!)) {
                keeper.takeUp();
            }
        }
    }

    /**
     * Has a form sent, with the drafts of all its editors. Nobody can write in it until that is over: it would not be sent, and go with
     * the form. Other forms that hold the same drafts, and nothing else, end with it.
     */
    async sendForm<T>(form: CoreFormRef, send: (draft: CoreOutboxDraft) => Promise<T>): Promise<T> {
        const element = form?.nativeElement;
        const keepers = [...this.keepers].filter((keeper) => keeper.isIn(element));
        const sent = new Map(keepers.map((keeper) => [keeper.getName(), keeper.getText()]));
        element?.toggleAttribute('inert', true);
        try {
            const answer = await this.send(await Promise.all(keepers.map((keeper) => keeper.handOver())), send);
            this.endOthers(element, sent);

            return answer;
        } finally {
            element?.toggleAttribute('inert', false);
        }
    }

    /** People may have opened the same form in another place, where what they wrote stands too. Whatever is only there stays. */
    private endOthers(element: HTMLFormElement | undefined, sent: ReadonlyMap<string, string>): void {
        const others = [...this.keepers].filter((keeper) => !keeper.isIn(element));
        const forms = new Set(others.filter((keeper) => sent.has(keeper.getName())).map((keeper) => keeper.getForm()));
        for (const form of forms) {
            const isSent = others
                .filter((keeper) => keeper.getForm() === form)
                .every((keeper) => beginsWith(sent.get(keeper.getName()), keeper.getText()));
            // Who is about to write there goes on.
            if (form && isSent && !form.contains(document.activeElement)) {
                endSentForm(form);
            }
        }
    }

    /** Has something sent with its drafts: they go when it is stored, and are back when it is not taken. */
    async send<T>(drafts: CoreOutboxDraft[], send: (draft: CoreOutboxDraft) => Promise<T>): Promise<T> {
        const restore = async () => void (await Promise.all(drafts.map((draft) => draft.restore())));
        try {
            return await send({ removal: drafts.flatMap(({ removal }) => removal), restore });
        } catch (error) {
            await restore();
            throw error;
        }
    }
}
