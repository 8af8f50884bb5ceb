import { computed, Directive, input } from '@angular/core';

import { getIconPicture } from '@components/icon/icon-names';

/** Templates of sites name the toolkit's icons, which the app keeps as files, so that it need not load them all. */
@Directive({ selector: 'ion-icon[name]', host: { '[attr.src]': 'file()' } })
export class NamedIconDirective {
    readonly name = input<string>();

    protected readonly file = computed(() => getIconPicture(this.name() ?? ''));
}
