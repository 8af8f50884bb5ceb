// Keeps the arrows of ARCHITECTURE.md pointing down: nothing imports what stands above it, and no feature the pages of another one.
import { dirname, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const source = resolve(dirname(fileURLToPath(import.meta.url)), '../src');

/** From the bottom up. Folders of one layer may import each other. */
const LAYERS = [
    ['config', 'device', 'player'],
    ['classes', 'singletons'],
    ['navigation', 'providers'],
    ['components', 'directives', 'pipes'],
    ['core'],
    ['addon'],
    ['app', 'sw', 'testing'],
];

/** Whose arrows nobody minds: a program of its own, of which the app knows the messages. */
const FREE = /[\\/]src[\\/]player[\\/]|\.spec\.ts$|\.demo\.ts$/;

const layerOf = ([folder]) => LAYERS.findIndex((folders) => folders.includes(folder.replace(/^config\w*\.ts$/, 'config')));

/** The folder of the feature that a file belongs to. */
function featureOf(path) {
    const depth =
        path[0] === 'addon' && path[3] !== undefined && !/\.|^(providers|components|pages|classes)$/.test(path[2]) ? 3 : 2;

    return ['core', 'addon'].includes(path[0]) ? path.slice(0, depth).join('/') : undefined;
}

function findFault(from, to) {
    if (layerOf(to) > layerOf(from)) {
        return 'up';
    }

    return to.includes('pages') && featureOf(to) && featureOf(to) !== featureOf(from) ? 'page' : undefined;
}

export default {
    meta: {
        type: 'problem',
        schema: [],
        messages: {
            up: "'{{folder}}' stands above this file. Ask for it in an abstract class here (see `asked-from-below.ts`), or move one of the two.",
            page: 'Open pages of other features by their names.',
        },
    },
    create(context) {
        const from = relative(source, context.filename).split(/[\\/]/);
        const check = (node) => {
            const name = node?.type === 'Literal' ? node.value : undefined;
            const path =
                typeof name === 'string' && (name.startsWith('.') ? resolve(dirname(context.filename), name) : undefined);
            const to = path
                ? relative(source, path).split(/[\\/]/)
                : typeof name === 'string' && /^@\w/.test(name) && name.slice(1).split('/');
            const messageId = to && layerOf(to) >= 0 && findFault(from, to);
            if (messageId) {
                context.report({ node, messageId, data: { folder: to[0] } });
            }
        };

        return layerOf(from) < 0 || FREE.test(context.filename)
            ? {}
            : {
                  ImportDeclaration: ({ source: node }) => check(node),
                  ExportNamedDeclaration: ({ source: node }) => check(node),
                  ExportAllDeclaration: ({ source: node }) => check(node),
                  ImportExpression: ({ source: node }) => check(node),
              };
    },
};
