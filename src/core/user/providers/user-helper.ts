import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreUserRole } from './records';

/** Puts what is known of a user into words. */
@Service()
export class CoreUserHelperProvider {
    private readonly translate = inject(TranslateService);

    formatAddress(address?: string, city?: string, country?: string): string {
        return this.join([address, city, country].filter((value) => !!value));
    }

    formatRoleList(roles?: readonly CoreUserRole[]): string {
        return this.join(
            (roles ?? []).map(({ shortname }) => {
                const name: string = this.translate.instant(`core.user.${shortname}`);

                return name.includes('core.user.') ? shortname : name;
            }),
        );
    }

    private join(texts: readonly unknown[]): string {
        return texts.join(`${this.translate.instant('core.listsep')} `);
    }
}
