import { CoreEditorFieldDraftDirective } from './field-draft/field-draft';
import { CoreEditorRichTextEditorComponent } from './rich-text-editor/rich-text-editor';

// The compiler imports the members from where it finds the list.
export * from './field-draft/field-draft';
export * from './rich-text-editor/rich-text-editor';

export const CoreEditorComponentsModule = [CoreEditorFieldDraftDirective, CoreEditorRichTextEditorComponent] as const;
