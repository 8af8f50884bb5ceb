import { ElementRef, inject } from '@angular/core';

import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxEditing } from '@providers/sync/outbox';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** What tells that somebody changes something in a form. */
const CHANGES = ['input', 'change', 'core-attachments-change'];

/**
 * Work that waits to be sent, in a form. If it is on its way, that goes on while people only look at it, and stops with their first
 * change. To be made in a field of the form's component.
 */
export class CoreCourseShownWork<Row extends object> {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private editing?: CoreOutboxEditing<Row>;
    private keeping?: Promise<boolean>;

    /** @param reload Called when it has arrived while people looked at it: there is nothing to change any more. */
    constructor(
        private readonly outbox: { edit(row: Row, siteId: string, isShown?: boolean): CoreOutboxEditing<Row> },
        private readonly reload: () => unknown,
    ) {
        const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
        CHANGES.forEach((type) => nativeElement.addEventListener(type, () => void this.keepBack()));
    }

    /** Gives it as it is, and nothing if it does not wait any more. */
    async open(row: Row): Promise<Row | undefined> {
        this.hold(row);
        const editing = this.editing!;
        const shown = await editing.shown;
        if (shown) {
            void editing.row.then((left) => {
                if (!left && this.editing === editing) {
                    this.end();
                    this.reload();
                }
            });
        }

        return shown;
    }

    /** Keeps it from being sent anew until the form is left. */
    hold(row: Row): void {
        this.editing ??= this.screen.hold(() => this.outbox.edit(row, this.siteId, true));
    }

    /** Completes once nothing of it is on its way. Gives whether it still waits: only then it can be changed. Never fails. */
    keepBack(): Promise<boolean> {
        return (this.keeping ??= this.stop());
    }

    /** Lets it go. */
    end(): void {
        this.editing?.end();
        this.editing = this.keeping = undefined;
    }

    private async stop(): Promise<boolean> {
        const { editing } = this;
        if (!editing) {
            this.keeping = undefined;

            return false;
        }
        void editing.stopUploads();
        // What has left already may arrive, and take along what is written until then.
        const loading = this.domUtils.showModalLoading();
        try {
            return !!(await loading.orCancel(editing.row));
        } catch {
            this.keeping = undefined;

            return false;
        } finally {
            void loading.dismiss();
        }
    }
}
