import {
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnDestroy,
    output,
    signal,
    viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreStripScroll } from '@components/strip-scroll';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';

import { CoreEditorCaret } from '../../classes/caret';
import { CoreEditorStyle, getStylesAtCaret, insertLink, isForWords, removeLink, toggleStyle } from '../../classes/commands';

interface Format {
    style: CoreEditorStyle;
    /** A text key. */
    name: string;
    /** What the button shows. */
    sign: { text: string } | { icon: string };
}

/** What people need most comes first: a phone shows seven buttons at once. */
const formats: Format[][] = [
    [
        { style: 'strong', name: 'core.editor.bold', sign: { text: 'B' } },
        { style: 'em', name: 'core.editor.italic', sign: { text: 'I' } },
        { style: 'u', name: 'core.editor.underline', sign: { text: 'U' } },
        { style: 'strike', name: 'core.editor.strike', sign: { text: 'S' } },
    ],
    [
        { style: 'ul', name: 'core.editor.unorderedlist', sign: { icon: 'list-outline' } },
        { style: 'ol', name: 'core.editor.orderedlist', sign: { text: '1.' } },
        { style: 'a', name: 'core.editor.link', sign: { icon: 'link-outline' } },
    ],
    [
        { style: 'h3', name: 'core.editor.h3', sign: { text: 'H1' } },
        { style: 'h4', name: 'core.editor.h4', sign: { text: 'H2' } },
        { style: 'h5', name: 'core.editor.h5', sign: { text: 'H3' } },
        { style: 'p', name: 'core.editor.p', sign: { text: '¶' } },
    ],
];

const SHORTCUTS: Record<string, CoreEditorStyle> = { b: 'strong', i: 'em', u: 'u', k: 'a' };

/** The buttons above a text that is being written. */
@Component({
    selector: 'core-editor-toolbar',
    templateUrl: './toolbar.html',
    styleUrl: './toolbar.scss',
    // The focus stays in the text, and with it the keyboard of a phone.
    host: { '(mousedown)': '$event.preventDefault()', '(keydown)': 'moveFocus($event)', '(focusin)': 'focused($event)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, TranslatePipe],
})
export class CoreEditorToolbarComponent implements AfterViewInit, OnDestroy {
    readonly area = input.required<HTMLElement>();
    /** Whether the text is shown as people see it, and not as its source. */
    readonly isRich = input(true);
    /** Whoever comes from the field above with the Tab key means the text. From there, Shift and Tab lead to the buttons. */
    readonly isTabStop = input(true);
    readonly canScanQR = input(false);
    readonly sourceToggled = output<void>();
    readonly qrWanted = output<void>();

    protected readonly formats = formats;
    /** The styles of the place where the user writes. */
    protected readonly toolbarStyles = signal<ReadonlySet<CoreEditorStyle>>(new Set());
    protected readonly scroll = new CoreStripScroll();
    /** The one button that the Tab key stops at. Arrow keys lead on from there. */
    protected readonly tabStop = computed(() => this.isTabStop() && (this.isRich() ? this.lastFocused() : 'source'));

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
    private readonly lastFocused = signal('strong');
    /** Whether an input method, such as the keyboard of a phone, is at a word. */
    private isComposing = false;
    private readonly caret = computed(() => new CoreEditorCaret(this.area()));

    ngAfterViewInit(): void {
        this.scroll.start(this.strip().nativeElement);
        document.addEventListener('selectionchange', this.selectionChanged);
        this.area().addEventListener('keydown', this.keyPressed);
        this.area().addEventListener('compositionstart', () => (this.isComposing = true));
        this.area().addEventListener('compositionend', () => (this.isComposing = false));
    }

    ngOnDestroy(): void {
        this.scroll.stop();
        document.removeEventListener('selectionchange', this.selectionChanged);
        this.area().removeEventListener('keydown', this.keyPressed);
    }

    protected async apply(style: CoreEditorStyle): Promise<void> {
        const isOn = this.toolbarStyles().has(style);
        if (this.isComposing && !isForWords(style)) {
            // Where its paragraph becomes another one, the keyboard would write the word once more.
            this.area().blur();
        }
        this.caret().restore();
        if (style !== 'a') {
            toggleStyle(style, isOn, this.caret());
        } else if (isOn) {
            removeLink(this.caret());
        } else {
            await this.addLink();
        }
        this.selectionChanged();
    }

    protected moveFocus(event: KeyboardEvent): void {
        const strip = this.strip().nativeElement;
        const buttons = [...strip.querySelectorAll<HTMLElement>('button:enabled')];
        const isRtl = getComputedStyle(strip).direction === 'rtl';
        const current = buttons.indexOf(document.activeElement as HTMLElement);
        const places: Record<string, number> = {
            ArrowRight: current + (isRtl ? -1 : 1),
            ArrowLeft: current + (isRtl ? 1 : -1),
            Home: 0,
            End: -1,
        };
        const place = places[event.key];
        if (place !== undefined) {
            event.preventDefault();
            buttons.at(place % buttons.length)?.focus();
        }
    }

    protected focused(event: Event): void {
        this.lastFocused.set((event.target as HTMLElement).dataset['name'] ?? 'strong');
    }

    private async addLink(): Promise<void> {
        const title = this.translate.instant('core.editor.link');
        const address = await this.dom.showPrompt('', title, 'https://', 'url').catch(() => '');
        this.caret().restore();
        if (address.trim() && CoreHtmlCleaner.isSafeLink(address)) {
            insertLink(address, this.caret());
        }
    }

    private readonly selectionChanged = (): void => {
        this.caret().follow();
        const styles = getStylesAtCaret(this.area());
        const shown = this.toolbarStyles();
        if (styles.size !== shown.size || [...styles].some((style) => !shown.has(style))) {
            this.toolbarStyles.set(styles);
        }
    };

    private readonly keyPressed = (event: KeyboardEvent): void => {
        if (event.key.startsWith('Arrow')) {
            // The caret moves, and nothing around the text.
            event.stopPropagation();
        }
        const style = SHORTCUTS[event.key.toLowerCase()];
        if (style && (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey) {
            event.preventDefault();
            void this.apply(style);
        }
    };
}
