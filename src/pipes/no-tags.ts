import { Pipe, PipeTransform } from '@angular/core';

import { replaceTags } from '@singletons/html/tags';

/** The text without its tags. */
@Pipe({ name: 'coreNoTags' })
export class CoreNoTagsPipe implements PipeTransform {
    transform(text: string | null | undefined): string {
        return replaceTags(text ?? '');
    }
}
