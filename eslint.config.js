import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript'
import importX from 'eslint-plugin-import-x'
import vue from 'eslint-plugin-vue'
import tseslint from 'typescript-eslint'
import { newStaticMembers, newGlobals } from './scripts/browserSupport.mjs'

const source = ['src/**/*.{ts,vue}', 'shared/**/*.ts']

/** Layered architecture: a layer must not import from those above it. */
const upperLayers = {
  './src/platform': ['utils', 'api', 'components', 'pages', 'routes.ts'],
  './src/utils': ['components', 'pages', 'routes.ts'],
  './src/api': ['components', 'pages', 'routes.ts'],
  './src/components': ['pages', 'routes.ts'],
}

/** Browser APIs that only `src/platform` may use. Timers and animation frames are allowed everywhere. */
const BROWSER_GLOBALS =
  `window self globalThis document navigator location history screen localStorage sessionStorage indexedDB caches
  fetch XMLHttpRequest WebSocket Worker Image Audio FileReader Notification IntersectionObserver MutationObserver
  ResizeObserver getComputedStyle getSelection matchMedia innerWidth innerHeight addEventListener
  removeEventListener dispatchEvent open close alert confirm prompt console`.split(/\s+/)

/** `npm test` also checks the promises of components, which takes two more minutes. */
const withComponents = process.env.LINT_COMPONENTS === '1'

export default tseslint.config(
  { ignores: ['node_modules', 'dist', '.cache', 'data', 'test-results', 'playwright-report'] },
  { linterOptions: { reportUnusedDisableDirectives: 'error' } },
  ...tseslint.configs.recommended,
  ...vue.configs['flat/recommended'],
  {
    // Also for `.ts` files: the import rules parse the components that these import with the same options.
    files: ['**/*.{ts,vue}'],
    languageOptions: { parserOptions: { parser: tseslint.parser } },
  },
  {
    files: ['**/*.{ts,vue,js,mjs}'],
    plugins: { 'import-x': importX },
    settings: {
      'import-x/resolver-next': [
        createTypeScriptImportResolver({
          noWarnOnMultipleProjects: true,
          project: ['tsconfig.json', 'tsconfig.node.json'],
        }),
      ],
      'import-x/parsers': { '@typescript-eslint/parser': ['.ts'], 'vue-eslint-parser': ['.vue'] },
      'import-x/extensions': ['.ts', '.vue', '.js', '.mjs'],
    },
    rules: {
      'import-x/no-cycle': ['error', { allowUnsafeDynamicCyclicDependency: true, ignoreExternal: true }],
      'import-x/no-self-import': 'error',
      '@typescript-eslint/consistent-type-imports': ['error', { fixStyle: 'inline-type-imports' }],
      // `import { type A }` would still load the module: only `import type { A }` disappears from the build.
      '@typescript-eslint/no-import-type-side-effects': 'error',
      '@typescript-eslint/no-explicit-any': 'off',
      // Within a mixin, only an interface can refer to the mixin's own type.
      '@typescript-eslint/no-empty-object-type': ['error', { allowInterfaces: 'with-single-extends' }],
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrorsIgnorePattern: '^_' },
      ],
      eqeqeq: ['error', 'smart'],
      // Private fields of mixins begin with "_". In Vue 3, `this` has them like any other.
      'vue/no-reserved-keys': 'off',
    },
  },
  {
    files: [...source, 'server/**/*.ts'],
    rules: {
      'import-x/no-restricted-paths': [
        'error',
        {
          zones: [
            ...Object.entries(upperLayers).map(([target, layers]) => ({
              target,
              from: layers.map((name) => `./src/${name}`),
              message: 'Imports run from pages to components to api and utils to platform, never back.',
            })),
            { target: './src', from: './src/main.ts', message: 'No module may import `main`.' },
            {
              target: ['./src/platform', './src/utils', './src/api', './src/components', './src/pages'],
              from: './src/App.vue',
            },
            { target: './src', from: './server', message: 'The app only knows the server by its replies.' },
            {
              target: './server',
              from: './src',
              message: 'Code for both app and server belongs in `shared`.',
            },
            {
              target: './shared',
              from: ['./src', './server'],
              message: 'App and server import `shared`, not the other way.',
            },
          ],
        },
      ],
    },
  },
  {
    files: ['**/*.vue'],
    rules: {
      // Prettier formats templates.
      'vue/html-self-closing': 'off',
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      // Pages are named by their routes and components by their tags.
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
      // Frame components get their page as a prop, and change its fields.
      'vue/no-mutating-props': ['error', { shallowOnly: true }],
      'vue/order-in-components': 'error',
    },
  },
  {
    files: source,
    rules: {
      'no-restricted-globals': ['error', ...newGlobals],
      'no-restricted-properties': ['error', ...newStaticMembers],
    },
  },
  {
    files: source,
    ignores: ['src/platform/elements/lazyComponents.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          name: 'vue',
          importNames: ['defineAsyncComponent'],
          message: 'It never retries a failed import: use `lazyLayer` or `lazyPart`.',
        },
      ],
    },
  },
  {
    files: source,
    ignores: ['src/platform/**', 'src/testing/**', '**/*.test.ts'],
    rules: {
      'no-restricted-globals': [
        'error',
        ...newGlobals,
        ...BROWSER_GLOBALS.map((name) => ({ name, message: 'Browser services belong to src/platform.' })),
      ],
    },
  },
  {
    // Dates from the server, such as a ticket's, are compared with the server's time. Durations can use any clock.
    files: source,
    ignores: ['src/platform/**', 'src/testing/**', '**/*.test.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: "NewExpression[callee.name='Date'][arguments.length=0]",
          message: "The phone's clock may be wrong: use `serverDate()`.",
        },
        {
          selector:
            "Program:has(ImportDeclaration[source.value=/date$/]) CallExpression[callee.object.name='Date'][callee.property.name='now']",
          message: "The phone's clock may be wrong: compare with `serverNow()`.",
        },
      ],
    },
  },
  {
    files: ['server/db/database.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: [{ group: ['../http/*', '../services/*'], message: 'They import the database.' }] },
      ],
    },
  },
  {
    files: ['server/routes/**/*.ts'],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: ":matches(MemberExpression > Identifier.property, Property > Identifier.key)[name='db']",
          message: 'Routes only read requests: SQL belongs in server/services.',
        },
      ],
    },
  },
  {
    // Type-aware linting is slow, so it only covers code where a missing `await` could go unnoticed.
    files: ['src/**/*.ts', 'server/**/*.ts', ...(withComponents ? ['src/**/*.vue'] : [])],
    languageOptions: {
      parserOptions: {
        project: ['tsconfig.json', 'tsconfig.node.json', 'tsconfig.worker.json'],
        ...(withComponents && { extraFileExtensions: ['.vue'] }),
      },
    },
    rules: { '@typescript-eslint/no-floating-promises': 'error' },
  },
)
