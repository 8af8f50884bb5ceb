import { CompilerFacadeImpl } from '@angular/compiler';
import { ChangeDetectionStrategy, NO_ERRORS_SCHEMA, Type, ViewEncapsulation } from '@angular/core';

import { convertLengths } from '@providers/utils/dom-html';

import * as instructions from './instructions';
import { PARTS } from './parts';

/** What the framework keeps of a component, as far as it is needed here. */
interface View {
    type: Type<unknown>;
    directiveDefs: () => unknown[];
    pipeDefs: () => unknown[];
    schemas: unknown[];
}

/** What the build leaves on the classes of components, directives and pipes. */
interface Compiled {
    ɵcmp?: unknown;
    ɵdir?: unknown;
    ɵpipe?: unknown;
}

const NAME = 'SiteTemplate';
const ADDRESS = `ng:///${NAME}.html`;
/** The same template comes again with each refresh, and compiling is slow. */
const KEPT_VIEWS = 50;

/** Gives classes the views that templates describe. */
export class TemplateCompiler {
    private readonly facade = new CompilerFacadeImpl();
    private readonly views = new Map<string, { view: View; extraParts: readonly Type<unknown>[] }>();
    private compiled = 0;

    /** Throws when the template has a mistake. */
    compile(template: string, type: Type<unknown>, extraParts: readonly Type<unknown>[]): void {
        const known = this.findView(template, extraParts) ?? this.createView(template, type, extraParts);
        // Without what makes instances of the class that had the view before: that belongs to another place on the screen.
        const view = { ...known, type, factory: null };
        // The last one used, since the framework notes on it what it learns while drawing.
        this.views.delete(template);
        this.views.set(template, { view, extraParts });
        if (this.views.size > KEPT_VIEWS) {
            this.views.delete(this.views.keys().next().value!);
        }
        // Not standalone: the framework would keep such a class for ever.
        Object.assign(type, { ɵcmp: view, ɵfac: () => new type() });
    }

    private findView(template: string, extraParts: readonly Type<unknown>[]): View | undefined {
        const known = this.views.get(template);
        const isSame =
            known?.extraParts.length === extraParts.length && extraParts.every((part, index) => part === known.extraParts[index]);

        return isSame ? known.view : undefined;
    }

    private createView(template: string, type: Type<unknown>, extraParts: readonly Type<unknown>[]): View {
        let view: View;
        try {
            view = this.parse(unmarkTexts(template), type);
        } catch (error) {
            try {
                view = this.parse(escapeLoneSigns(unmarkTexts(template)), type);
            } catch {
                throw error;
            }
        }

        const parts = [...new Set([...PARTS, ...extraParts])] as Compiled[];
        view.directiveDefs = () => parts.map((part) => part.ɵcmp ?? part.ɵdir).filter((part) => part);
        view.pipeDefs = () => parts.map((part) => part.ɵpipe).filter((part) => part);
        view.schemas = [NO_ERRORS_SCHEMA];

        return view;
    }

    private parse(template: string, type: Type<unknown>): View {
        return this.facade.compileComponent(instructions, ADDRESS, {
            name: NAME,
            type,
            typeArgumentCount: 0,
            typeSourceSpan: this.facade.createParseSourceSpan('Component', NAME, ADDRESS),
            // The second one tells templates of the same shape apart, whose styles would be taken for each other's.
            selector: `core-site-template,[site-template-${++this.compiled}]`,
            template: convertIcons(convertStyles(template)),
            host: {},
            propMetadata: {},
            inputs: [],
            outputs: [],
            queries: [],
            viewQueries: [],
            lifecycle: { usesOnChanges: false },
            usesInheritance: false,
            exportAs: null,
            providers: null,
            viewProviders: null,
            isStandalone: false,
            isSignal: false,
            hostDirectives: null,
            controlCreate: null,
            legacyOptionalChaining: false,
            preserveWhitespaces: false,
            styles: [],
            declarations: [],
            // Scripts of sites change plain fields whenever they like.
            changeDetection: ChangeDetectionStrategy.Eager,
            encapsulation: ViewEncapsulation.Emulated,
            hasDirectiveDependencies: true,
        } as never) as View;
    }
}

/** What is marked for translators is shown as it is: nobody has translated it, and what could do that is large. */
function unmarkTexts(template: string): string {
    return template.replace(/<[a-z](?:"[^"]*"|'[^']*'|[^"'>])*>/gi, (tag) =>
        tag.replace(/("[^"]*"|'[^']*')|\si18n(?:-[^\s=/>]+)?(?:\s*=\s*(?:"[^"]*"|'[^']*'))?(?=[\s/>])/g, '$1'),
    );
}

/** Styles may stand in a template, too. */
const convertStyles = (template: string): string =>
    template
        .replace(/(?<=<style[^>]*>)[^<]+/gi, convertLengths)
        .replace(/(?<=\sstyle\s*=\s*")[^"]+/gi, convertLengths)
        .replace(/(?<=\sstyle\s*=\s*')[^']+/gi, convertLengths);

/** The pictures of types of files, as `assets/img/files/pdf-64.png`, are drawings here. */
const convertIcons = (template: string): string => template.replace(/(\bassets\/img\/files\/[a-z\d-]+?)-64\.png/g, '$1.svg');

const BLOCK = /@(?:if|else|for|empty|switch|case|default|let)\b/;

/** A brace or "@if you want" in a text is a mistake today, and was none when many templates were written. */
function escapeLoneSigns(template: string): string {
    const hasBlocks = /@(?:if|for|switch)\s*\(/.test(template);

    return template.replace(/<style[\s\S]*?<\/style>|\{\{[\s\S]*?\}\}|<[^>]*>|@\w*|[{}]/g, (match) => {
        const isLone = match[0] === '@' ? !hasBlocks || !BLOCK.test(match) : match.length === 1 && !hasBlocks;

        return isLone ? `&#${match.charCodeAt(0)};${match.slice(1)}` : match;
    });
}
