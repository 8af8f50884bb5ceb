import { Pipe, PipeTransform } from '@angular/core';

/** The text without its tags. */
@Pipe({ name: 'coreNoTags' })
export class CoreNoTagsPipe implements PipeTransform {
    transform(text: string | null | undefined): string {
        return (text ?? '').replace(/<[^>]+>/g, '');
    }
}
