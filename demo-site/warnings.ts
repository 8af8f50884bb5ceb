/** A warning beside an answer that otherwise succeeded. */
export interface Warning {
    item?: string;
    itemid?: number;
    warningcode: string;
    message: string;
}

export const warn = (warningcode: string, message: string, item?: string, itemid?: number): Warning => ({
    ...(item === undefined ? {} : { item }),
    ...(itemid === undefined ? {} : { itemid }),
    warningcode,
    message,
});
