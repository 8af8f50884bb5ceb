import { Pipe, PipeTransform } from '@angular/core';

/** What stands between tags, with the end of what it belongs to: it is part of a tag, or the last thing in a link. */
const STRETCH = /[^<>]+(>|<\/)?/g;
const URL_IN_TEXT = /\b(?:https?|ftp):\/\/[-a-z0-9+&@#/%?=~_|!:,.;]*[-a-z0-9+&@#/%=~_|]/gi;

/** Makes links of the bare addresses in an HTML text. */
@Pipe({ name: 'coreCreateLinks' })
export class CoreCreateLinksPipe implements PipeTransform {
    transform(text: string | null | undefined): string {
        return (text ?? '').replace(STRETCH, (stretch, end?: string) =>
            end ? stretch : stretch.replace(URL_IN_TEXT, '<a href="$&">$&</a>'),
        );
    }
}
