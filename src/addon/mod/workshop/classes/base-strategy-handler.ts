import { inject, Injector, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { AddonModWorkshopForm, AddonModWorkshopFormField, AddonModWorkshopInputData } from '../providers/records';
import type { AddonModWorkshopAssessmentStrategyHandler, AddonModWorkshopValues } from './strategy-handler';

/** A whole number that a site wrote as a text; 0 if it is none. */
const toId = (value: unknown): number => parseInt(String(value), 10) || 0;

/** What a handler of a built-in strategy says of one of its fields. */
export interface AddonModWorkshopStrategyField {
    /** In the form of the site. */
    name: string;
    /** Gives what is sent; nothing if it stays out. */
    read(value: unknown): string | number | undefined;
    /** Key of the text for a field that must be filled. */
    missing?: string;
}

/** Base of the strategies that the app brings: they differ in the fields of a criterion. */
export abstract class AddonModWorkshopBaseStrategyHandler implements AddonModWorkshopAssessmentStrategyHandler {
    abstract readonly name: string;
    abstract readonly strategyName: string;
    protected abstract readonly fields: AddonModWorkshopStrategyField[];
    protected readonly hasWeights: boolean = false;

    protected readonly translate = inject(TranslateService);

    isEnabled(): boolean {
        return true;
    }

    abstract getComponent(injector: Injector): Promise<Type<unknown>>;

    async getOriginalValues(form: AddonModWorkshopForm): Promise<AddonModWorkshopValues[]> {
        return form.fields.map((field, index) => {
            const key = `addon.mod_workshop_assessment_${this.strategyName}.dimensionnumber`;
            field['dimtitle'] = this.translate.instant(key, { $a: field.number });
            form.current[index] ??= { number: field.number };

            return { number: field.number, ...this.getValues(form.current[index]) };
        });
    }

    /** The same chosen again is no change, whether a site or the form wrote it down. */
    hasDataChanged(originalValues: AddonModWorkshopValues[], currentValues: AddonModWorkshopValues[]): boolean {
        return originalValues.some((original, index) =>
            this.fields.some(({ name }) => String(original[name] ?? '') !== String(currentValues[index]?.[name] ?? '')),
        );
    }

    async prepareAssessmentData(
        currentValues: AddonModWorkshopValues[],
        form: AddonModWorkshopForm,
    ): Promise<AddonModWorkshopInputData> {
        const data: AddonModWorkshopInputData = {};
        const errors: Record<string, string> = {};
        form.fields.slice(0, form.dimenssionscount).forEach((field, index) => {
            for (const { name, read, missing } of this.fields) {
                const value = read(currentValues[index]?.[name]);
                if (value !== undefined) {
                    data[`${name}__idx_${index}`] = value;
                } else if (missing) {
                    errors[`${name}_${index}`] = this.translate.instant(missing);
                }
            }
            data[`gradeid__idx_${index}`] = toId(form.current[index]?.['gradeid']);
            data[`dimensionid__idx_${index}`] = toId(field['dimensionid']);
            if (this.hasWeights) {
                data[`weight__idx_${index}`] = toId(field['weight']);
            }
        });
        if (Object.keys(errors).length) {
            throw errors;
        }

        return data;
    }

    /** What the form holds of a criterion before the reviewer changes it. */
    protected getValues(current: AddonModWorkshopFormField): AddonModWorkshopValues {
        return Object.fromEntries(this.fields.map(({ name }) => [name, current[name] ?? '']));
    }
}

/** Something that reviewers write. */
export const COMMENT_FIELD: AddonModWorkshopStrategyField = {
    name: 'peercomment',
    read: (value) => (value ? String(value) : undefined),
};

/** Gives a whole number from 0 on. */
export const readNumber = (value: unknown): number | undefined => {
    const number = parseInt(String(value), 10);

    return number >= 0 ? number : undefined;
};
