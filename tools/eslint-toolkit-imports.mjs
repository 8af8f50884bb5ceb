// Keeps the start small. Whatever is imported through the toolkit's one big entry ends up in the first load, used there or
// not; imported from its own entry, a part comes with the first screen that shows it. `eslint --fix` rewrites such imports.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const require = createRequire(import.meta.url);
const TOOLKIT = '@ionic/angular';
const folder = dirname(require.resolve(`${TOOLKIT}/package.json`));
const { exports: entries } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

/** Which entry has which name. */
const entryOf = new Map();
for (const [entry, file] of Object.entries(entries)) {
    if (typeof file === 'string' && file.endsWith('.js') && !['.', './lazy', './common'].includes(entry)) {
        for (const [, names] of readFileSync(join(folder, file), 'utf8').matchAll(/export\s*\{([^}]*)\}/g)) {
            names
                .split(',')
                .map((name) =>
                    name
                        .trim()
                        .split(/\s+as\s+/)
                        .at(-1),
                )
                .filter(Boolean)
                .forEach((name) => entryOf.set(name, TOOLKIT + entry.slice(1)));
        }
        for (const [, name] of readFileSync(join(folder, file), 'utf8').matchAll(/export (?:class|const|function) (\w+)/g)) {
            entryOf.set(name, TOOLKIT + entry.slice(1));
        }
    }
}
for (const name of [
    'createAnimation',
    'createGesture',
    'getPlatforms',
    'isPlatform',
    'iosTransitionAnimation',
    'mdTransitionAnimation',
]) {
    entryOf.set(name, '@ionic/core/components');
}

export default {
    meta: {
        type: 'suggestion',
        fixable: 'code',
        schema: [],
        messages: { own: 'Import each part of the toolkit from its own entry.' },
    },
    create: (context) => ({
        ImportDeclaration(node) {
            if (node.source.value !== TOOLKIT || node.importKind === 'type') {
                return;
            }
            context.report({
                node,
                messageId: 'own',
                fix(fixer) {
                    const groups = new Map();
                    for (const specifier of node.specifiers) {
                        const name = specifier.imported.name;
                        const entry = specifier.importKind === 'type' ? undefined : entryOf.get(name);
                        const key = entry ?? 'type';
                        const text = context.sourceCode.getText(specifier).replace(/^type /, '');
                        groups.set(key, [...(groups.get(key) ?? []), text]);
                    }
                    const lines = [...groups]
                        .sort(([a], [b]) => a.localeCompare(b))
                        .map(([entry, names]) =>
                            entry === 'type'
                                ? `import type { ${names.join(', ')} } from '${TOOLKIT}';`
                                : `import { ${names.join(', ')} } from '${entry}';`,
                        );

                    return fixer.replaceText(node, lines.join('\n'));
                },
            });
        },
    }),
};
