import { CoreEditorRichTextEditorComponent } from './rich-text-editor/rich-text-editor';

// The compiler imports the members from where it finds the list.
export * from './rich-text-editor/rich-text-editor';

export const CoreEditorComponentsModule = [CoreEditorRichTextEditorComponent] as const;
