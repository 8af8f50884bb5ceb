import { Pipe, PipeTransform } from '@angular/core';

/** An address in running text: neither part of a tag nor the last thing before a closing one, as in a link. */
const BARE_URL = /\b(?:https?|ftp):\/\/[-a-z0-9+&@#/%?=~_|!:,.;]*[-a-z0-9+&@#/%=~_|](?![^<>]*>|[^<>]*<\/)/gi;

/** Makes links of the bare addresses in an HTML text. */
@Pipe({ name: 'coreCreateLinks' })
export class CoreCreateLinksPipe implements PipeTransform {
    transform(text: string | null | undefined): string {
        return (text ?? '').replace(BARE_URL, '<a href="$&">$&</a>');
    }
}
