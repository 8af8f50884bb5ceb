import type { AddonModFeedbackWSItem } from '../providers/records';

export interface AddonModFeedbackChoice {
    /** Counted from 1; 0 stands for none. */
    value: number;
    label: string;
    /** Whether it is ticked, where several can be. */
    checked?: boolean;
}

/** An item as the form shows it, and takes an answer to it. */
export interface AddonModFeedbackFormElement extends AddonModFeedbackWSItem {
    /** How it is drawn. A page break has none. */
    template?: 'label' | 'numeric' | 'textfield' | 'textarea' | 'captcha' | `multichoice-${string}`;
    value?: string | number;
    /** `r` for one of a few choices, `c` for several, `d` for one in a list. */
    subtype?: string;
    choices?: AddonModFeedbackChoice[];
    rangefrom?: number | '';
    rangeto?: number | '';
    /** Says what numbers are possible. */
    postfix?: string;
    /** Whether a number is none, or out of its bounds. */
    hasError?: boolean;
    /** Whether an answer is missing. */
    isEmpty?: boolean;
}
