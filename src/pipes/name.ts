import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreTextUtilsProvider } from '@providers/utils/text';

/** A name that a site tells, as people read it. */
@Pipe({ name: 'coreName' })
export class CoreNamePipe implements PipeTransform {
    private readonly textUtils = inject(CoreTextUtilsProvider);

    transform(name: string | null | undefined): string {
        return this.textUtils.readName(name);
    }
}
