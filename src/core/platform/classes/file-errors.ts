import { DeviceFileError } from '@device/files';

import { PathError } from './stored-path';

/** The last of the names that lead to a file or folder. */
export function nameOf(names: string[]): string {
    const name = names.at(-1);
    if (!name) {
        throw new DeviceFileError(DeviceFileError.SECURITY, 'The data folder itself cannot be changed.');
    }

    return name;
}

const codes: Record<string, number> = {
    NotFoundError: DeviceFileError.NOT_FOUND,
    NotAllowedError: DeviceFileError.SECURITY,
    SecurityError: DeviceFileError.SECURITY,
    TypeError: DeviceFileError.SECURITY,
    NotReadableError: DeviceFileError.NOT_READABLE,
    InvalidModificationError: DeviceFileError.INVALID_MODIFICATION,
    NoModificationAllowedError: DeviceFileError.INVALID_MODIFICATION,
    QuotaExceededError: DeviceFileError.QUOTA_EXCEEDED,
    TypeMismatchError: DeviceFileError.TYPE_MISMATCH,
};

/** Tells a failure of the browser as one of the device's files. */
export function explain(error: unknown, wanted?: 'file' | 'directory'): DeviceFileError {
    if (error instanceof DeviceFileError) {
        return error;
    }
    if (error instanceof PathError) {
        return new DeviceFileError(DeviceFileError.SECURITY, error.message);
    }
    const { name = '', message = '' } = (error ?? {}) as Partial<Error>;
    const code = codes[name] ?? DeviceFileError.NOT_READABLE;

    return new DeviceFileError(code, code === DeviceFileError.TYPE_MISMATCH && wanted ? `input is not a ${wanted}` : message);
}

export function fail(error: unknown): never {
    throw explain(error);
}
