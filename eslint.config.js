import eslint from '@eslint/js';
import angular from 'angular-eslint';
import { defineConfig, globalIgnores } from 'eslint/config';
import tseslint from 'typescript-eslint';

/** The runner of the server's tests waits for these by itself. */
const NODE_TESTS = { from: 'package', package: 'node:test', name: ['describe', 'it', 'test'] };

/** Whatever kind of import takes something from these folders of the app. */
const noImportsOf = (folders, message) => {
  const kinds = 'ImportDeclaration, ImportExpression, ExportNamedDeclaration, ExportAllDeclaration';
  const selector = `:matches(${kinds})[source.value=/^\\.\\.\\/(.*\\/)?(${folders})\\//]`;
  return { 'no-restricted-syntax': ['error', { selector, message }] };
};

export default defineConfig(
  globalIgnores(['dist/', 'coverage/', 'android/', 'ios/']),
  {
    files: ['**/*.ts'],
    extends: [eslint.configs.recommended, tseslint.configs.recommended],
    languageOptions: {
      parserOptions: {
        project: ['tsconfig.json', 'tsconfig.worker.json'],
        tsconfigRootDir: import.meta.dirname,
      },
    },
    rules: {
      // A promise that nobody waits for hides its failure, and as a condition it is always true.
      '@typescript-eslint/no-floating-promises': [
        'error',
        { allowForKnownSafeCalls: [NODE_TESTS] },
      ],
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_' },
      ],
      // The cause of a failed call can hold the address with the login token.
      'preserve-caught-error': 'off',
      // What a test prepares is a function of others' results, even where it needs none: `({}) => …`.
      'no-empty-pattern': ['error', { allowObjectPatternsAsParameters: true }],
    },
  },
  {
    files: ['src/**/*.ts'],
    extends: [angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
  },
  {
    files: ['src/app/services/**/*.ts'],
    // a test may go the whole way, from a module's search to the server
    ignores: ['**/*.spec.ts'],
    rules: noImportsOf(
      'pages|components',
      'Services know nothing of the screen: a dialog belongs to who opens it, a type further down.',
    ),
  },
  {
    files: ['src/app/platform/**/*.ts'],
    rules: noImportsOf('services|pages|components', 'The platform knows nothing of the app.'),
  },
  {
    files: ['src/**/*.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
  },
);
