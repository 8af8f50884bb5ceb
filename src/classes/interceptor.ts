import { HttpHandlerFn, HttpRequest, HttpEvent, provideHttpClient, withInterceptors } from '@angular/common/http';
import { EnvironmentProviders } from '@angular/core';
import { Observable } from 'rxjs';

/** What every request of the HTTP client passes: sites read their fields from forms, not from JSON. */
export class CoreInterceptor {
    /** Writes a record as form fields. Members without a value are left out, unless told to keep those of the top level. */
    static serialize(data: object, addNull = false): string {
        const fields: string[] = [];
        const add = (name: string, value: unknown, keepNull: boolean): void => {
            if (value === null || value === undefined) {
                if (keepNull) {
                    fields.push(`${encodeURIComponent(name)}=`);
                }
            } else if (typeof value === 'object') {
                Object.entries(value).forEach(([key, member]) => add(`${name}[${key}]`, member, false));
            } else {
                fields.push(`${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`);
            }
        };
        Object.entries(data).forEach(([name, value]) => add(name, value, addNull));

        return fields.join('&');
    }

    static intercept(request: HttpRequest<unknown>, next: HttpHandlerFn): Observable<HttpEvent<unknown>> {
        const { body } = request;
        const isRecord = typeof body === 'object' && body !== null && !(body instanceof Blob);

        return next(
            request.clone({
                setHeaders: { 'Content-Type': 'application/x-www-form-urlencoded' },
                body: isRecord ? CoreInterceptor.serialize(body) : body,
            }),
        );
    }
}

/** The app's HTTP client. */
export function provideCoreHttpClient(): EnvironmentProviders {
    return provideHttpClient(withInterceptors([CoreInterceptor.intercept]));
}
