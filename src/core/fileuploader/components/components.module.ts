import { CoreAttachmentsComponent } from './attachments/attachments';

// The compiler imports the members from where it finds the list.
export * from './attachments/attachments';

/** What takes files in forms. */
export const CoreFileUploaderComponentsModule = [CoreAttachmentsComponent] as const;
