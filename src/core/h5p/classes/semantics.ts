/** One field of a content's parameters, as its library describes it. */
export interface CoreH5PSemanticsField {
    name?: string;
    type: string;
    optional?: boolean;
    /** Elements that a text may hold; without them it is plain. */
    tags?: string[];
    font?: Partial<Record<'size' | 'family' | 'color' | 'background' | 'spacing' | 'height', unknown>>;
    maxLength?: number;
    min?: number;
    max?: number;
    step?: number;
    decimals?: number;
    options?: CoreH5PSemanticsOption[];
    multiple?: boolean;
    /** What the entries of a list are. */
    field?: CoreH5PSemanticsField;
    /** What a group holds. */
    fields?: CoreH5PSemanticsField[];
    isSubContent?: boolean;
    /** Further names that a value may keep. */
    extraAttributes?: string[];
}

export type CoreH5PSemanticsOption =
    string | { value?: string; label?: string; type?: string; options?: CoreH5PSemanticsOption[] };

const LICENSES = [
    ...['U', 'CC BY', 'CC BY-SA', 'CC BY-ND', 'CC BY-NC', 'CC BY-NC-SA', 'CC BY-NC-ND', 'CC0 1.0', 'CC PDM', 'GNU GPL', 'PD'],
    ...['ODC PDDL', 'C'],
];

const text = (name: string, more: Partial<CoreH5PSemanticsField> = {}): CoreH5PSemanticsField => ({
    name,
    type: 'text',
    optional: true,
    ...more,
});
const select = (name: string, values: string[]): CoreH5PSemanticsField => ({
    name,
    type: 'select',
    options: values.map((value) => ({ value })),
});
const license = select('license', LICENSES);
const versions = ['4.0', '3.0', '2.5', '2.0', '1.0'];
const licenseVersion = { ...select('licenseVersion', [...versions, 'v3', 'v2', 'v1', 'CC0 1.0', 'CC PDM', '-']), optional: true };

/** What may be said of the rights in a picture, a film or a sound. */
export const copyrightSemantics: CoreH5PSemanticsField = {
    name: 'copyright',
    type: 'group',
    fields: [text('title'), text('author'), text('year'), text('source'), license, { ...licenseVersion, name: 'version' }],
};

/** What may be said of a whole content. */
export const metadataSemantics: CoreH5PSemanticsField[] = [
    text('title'),
    text('a11yTitle'),
    license,
    licenseVersion,
    { name: 'yearFrom', type: 'number', optional: true },
    { name: 'yearTo', type: 'number', optional: true },
    text('source'),
    {
        name: 'authors',
        type: 'list',
        field: { type: 'group', fields: [text('name'), select('role', ['Author', 'Editor', 'Licensee', 'Originator'])] },
    },
    text('licenseExtras'),
    {
        name: 'changes',
        type: 'list',
        field: { type: 'group', fields: [text('date'), text('author'), text('log')] },
    },
    text('authorComments'),
    text('contentType'),
    text('defaultLanguage'),
];
