import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    output,
    signal,
    viewChild,
} from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toLowerCase } from '@providers/utils/text-functions';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { readFlag } from '@singletons/flag';

import { CoreSearchHistoryItem, CoreSearchHistoryProvider } from '../../providers/search-history';

/** Scripts in which one or two letters are a word. */
const WHOLE_WORDS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u;

/** A field to search with, which offers what was searched there before. */
@Component({
    selector: 'core-search-box',
    templateUrl: './search-box.html',
    styleUrl: './search-box.scss',
    host: { '(focusin)': 'focused()', '(focusout)': 'focusLost()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAutoFocusDirective, CoreIconComponent, IonItem, IonLabel, IonList, TranslatePipe],
})
export class CoreSearchBoxComponent implements OnInit {
    private readonly utils = inject(CoreUtilsProvider);

    /** Name of the action; "Search" when absent. */
    readonly searchLabel = input<string>();
    readonly placeholder = input<string>();
    readonly autocorrect = input('on');
    readonly spellcheck = input(true, { transform: (value: unknown) => this.utils.isTrueOrOne(value) });
    readonly autoFocus = input(false, { transform: readFlag });
    /** How short a text may be; 0 allows an empty one. */
    readonly lengthCheck = input(3);
    readonly showClear = input(true, { transform: (value: unknown) => this.utils.isTrueOrOne(value) });
    readonly disabled = input(false);
    readonly initialSearch = input('');
    /** Under which name the texts are remembered; without one they are not. */
    readonly searchArea = input<string>();

    /* eslint-disable @angular-eslint/no-output-on-prefix -- templates of sites use these names */
    readonly onSubmit = output<string>();
    readonly onClear = output<void>();
    /* eslint-enable @angular-eslint/no-output-on-prefix */

    readonly searchText = signal('');
    readonly searched = signal('');
    readonly history = signal<CoreSearchHistoryItem[]>([]);
    readonly historyShown = signal(false);

    /** Keyboards of phones put a blank after a word, with which sites find nothing. */
    private readonly wanted = computed(() => this.searchText().trim());
    protected readonly canSubmit = computed(() => {
        const text = this.wanted();

        return text.length >= this.lengthCheck() || WHOLE_WORDS.test(text);
    });

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly searchHistory = inject(CoreSearchHistoryProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    /** Whether what was found stands below. */
    private hasFound = false;
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly form = viewChild.required<ElementRef<HTMLFormElement>>('form');
    private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

    ngOnInit(): void {
        this.searchText.set(this.initialSearch());
        void this.loadHistory();
    }

    submitForm(event?: Event): void {
        event?.preventDefault();
        event?.stopPropagation();
        const text = this.wanted();
        if (!this.canSubmit()) {
            return;
        }
        if (this.searchArea()) {
            void this.saveSearchToHistory(text);
        }
        this.domUtils.triggerFormSubmittedEvent(this.form(), false, this.siteId);
        // Without the focus, the keyboard makes room for what is found.
        this.field().nativeElement.blur();
        this.historyShown.set(false);
        this.hasFound = true;
        this.searched.set(text);
        this.onSubmit.emit(text);
    }

    clearForm(): void {
        this.searchText.set('');
        this.searched.set('');
        this.hasFound = false;
        this.field().nativeElement.focus();
        this.onClear.emit();
    }

    /** Searches for an earlier text again. */
    protected historyClicked(event: Event, text: string): void {
        this.searchText.set(text);
        this.submitForm(event);
    }

    /** The focus comes back by itself when a page opens beside this one, and earlier searches would cover what was just found. */
    protected focused(): void {
        if (!this.hasFound) {
            this.historyShown.set(true);
        }
    }

    protected typed(text: string): void {
        this.searchText.set(text);
        this.historyShown.set(true);
    }

    protected focusLost(): void {
        // By then it is known where the focus went.
        setTimeout(() => {
            if (!this.element.contains(document.activeElement)) {
                this.historyShown.set(false);
            }
        });
    }

    private async saveSearchToHistory(text: string): Promise<void> {
        await this.searchHistory
            .insertOrUpdateSearchText(this.searchArea()!, toLowerCase(text), this.siteId)
            .catch(() => undefined);
        await this.loadHistory();
    }

    private async loadHistory(): Promise<void> {
        const area = this.searchArea();
        if (area) {
            this.history.set(await this.searchHistory.getSearchHistory(area, this.siteId).catch(() => this.history()));
        }
    }
}
