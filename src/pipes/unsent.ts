import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreWorkUnderWay } from '@providers/sync/under-way';

/** What stands beside work that the site does not have yet: the key that is given, or that it is being sent, as long as it is. */
@Pipe({ name: 'coreUnsent', pure: false })
export class CoreUnsentPipe implements PipeTransform {
    private readonly underWay = inject(CoreWorkUnderWay);

    transform(text: string, component: string, id?: string | number): string {
        return this.underWay.tell(text, component, id);
    }
}
