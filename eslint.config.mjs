import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

import arrows from './tools/eslint-arrows.mjs';
import toolkitImports from './tools/eslint-toolkit-imports.mjs';

export default tseslint.config(
    { ignores: ['dist/', '.cache/', 'node_modules/', 'src/assets/', 'test-results/', '**/*.generated.ts'] },
    {
        files: ['**/*.ts'],
        extends: [...tseslint.configs.recommended, ...angular.configs.tsRecommended],
        processor: angular.processInlineTemplates,
        languageOptions: { parserOptions: { projectService: false } },
        plugins: { app: { rules: { arrows, 'toolkit-imports': toolkitImports } } },
        rules: {
            'app/arrows': 'error',
            'app/toolkit-imports': 'error',
            '@angular-eslint/component-selector': [
                'error',
                { type: 'element', prefix: ['core', 'addon', 'page'], style: 'kebab-case' },
            ],
            '@angular-eslint/directive-selector': 'off',
            '@angular-eslint/no-input-rename': 'off',
            '@angular-eslint/no-output-native': 'off',
            '@typescript-eslint/no-empty-object-type': ['error', { allowInterfaces: 'with-single-extends' }],
            '@typescript-eslint/no-explicit-any': 'error',
            '@typescript-eslint/no-unused-vars': [
                'error',
                { argsIgnorePattern: '^_', caughtErrors: 'none', ignoreRestSiblings: true },
            ],
            '@typescript-eslint/no-empty-function': 'off',
            eqeqeq: ['error', 'always'],
            'no-console': 'off',
        },
    },
    {
        files: ['src/**/*.html'],
        extends: [...angular.configs.templateRecommended, ...angular.configs.templateAccessibility],
        rules: { '@angular-eslint/template/prefer-static-string-properties': 'off' },
    },
);
