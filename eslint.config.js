/*
 * Lints the app's TypeScript and templates, and turns its architecture into errors: which folder
 * may import from which, who may touch the browser, and where texts have to come from. Small
 * helpers build rule entries from lists of folders or modules, and the exported list applies these
 * to sets of files. When several blocks match a file and set the same rule, the last one wins with
 * its whole list of options; nothing is merged. Blocks that narrow a rule therefore repeat what
 * should still hold, and their order is part of their meaning.
 */
import angular from 'angular-eslint';
import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript';
import imports from 'eslint-plugin-import-x';
import rxjs from 'eslint-plugin-rxjs-x';
import tseslint from 'typescript-eslint';

/** The layers: the folders that a folder may not import from, by alias or by relative path. */
const downOnly = (...folders) => ({
  regex: `^(@(${folders.join('|')})(/|$)|(\\.\\./)+(${folders.join('|')})/)`,
  message: 'Imports go down only: src, widgets, sdk, platform.',
});
const forbid = (...folders) => ({ 'no-restricted-imports': ['error', { patterns: [downOnly(...folders)] }] });
/** Pages stand above the services; these know of a page what `nav-state.ts` beside it says. */
const NO_PAGES = {
  target: ['src/services/**', 'src/util/**'],
  from: 'src/app/**/*.page.ts',
  // Services open these two as popups, though they have an address as well. They don't know who has opened them.
  except: ['**/{qrscanner-alert,terms-and-conditions}.page.ts'],
  message: 'Services know no pages: open its route, and share a type in its `nav-state.ts`.',
};

/**
 * Used as `ignores`, so a block that has it leaves the tests to the blocks before it. The braces
 * in the last pattern stand for both `testing.ts` and `testing-page.ts`.
 */
const TESTS = ['**/*.test.ts', '**/testing/**', '**/testing{,-page}.ts'];

const ALL_OF_IONIC = {
  name: '@ionic/angular',
  message: "Import from '@ionic/angular/ion-content' and the like: this one loads every control at the start.",
  allowTypeImports: true,
};
const ROUTER = { name: '@angular/router', importNames: ['Router'], message: 'Use NavigationService.' };
/**
 * Modules with a checked replacement in src. The popover service and the translate pipe are
 * ignored by the block that uses this list, since they are what wraps these imports.
 */
const UNTYPED = [
  { name: '@ionic/angular/popover-controller', message: 'Use PopoverService: it checks inputs and result.' },
  { name: '@ionic/angular/modal-controller', message: 'Use PopoverService: it checks inputs and result.' },
  {
    name: '@ngx-translate/core',
    importNames: ['TranslatePipe'],
    message: "Use '@src/pipes/translate.pipe': it checks the key.",
  },
];
/**
 * Sets the typescript-eslint rule, while `forbid` sets ESLint's own rule of a similar name. As the
 * keys differ, a file in src can have both without one replacing the other. `allowTypeImports` is
 * also an option of the typescript-eslint rule.
 */
const without = (...paths) => ({ '@typescript-eslint/no-restricted-imports': ['error', { paths }] });

/**
 * Goes into two rules, because the browser can be reached in two ways: `localStorage.getItem()` is
 * caught as a global, `window.localStorage` as a property. The property rule names no object, so a
 * property called `caches` is reported on any object.
 */
const PHONE = ['navigator', 'indexedDB', 'localStorage', 'sessionStorage', 'caches'];
const ASK_THE_PHONE = 'Only platform/ touches the browser: it is what a build for a phone replaces.';

/** Words in a template, outside of `{{ }}`. Elements with a `lang` say that theirs stay as they are, in every language. */
const isUntranslated = (selector) => ({
  selector: `${selector}:not(Element:has(> TextAttribute[name="lang"]) *)`,
  message: "Users read twelve languages: put the text into src/texts and write {{ 'KEY' | translate }}.",
});
/**
 * Two letters in a row count as words, so "OK" is reported and a lone "x" is not. In mixed text
 * only what stands outside the braces counts: "Page {{ n }}" is reported, "{{ n }}" is not. The
 * third selector skips quotes in pairs, so that it starts at an opening one: 'Try again' is
 * reported, while the key 'TRY_AGAIN' has no blank and passes. The attributes need a blank between
 * two letters.
 */
const UNTRANSLATED = [
  'Text[value=/[a-z]{2}/i]',
  'BoundText[value.source=/(^|}})[^{]*[a-z]{2}/i]',
  // Inside of the braces: a quoted text with a blank in it.
  `BoundText[value.source=/^([^']*'[^']*')*[^']*'(?=[^']* )[^']*[a-z]{3}/i]`,
  'TextAttribute[name=/^(alt|aria-label|placeholder|title)$/][value=/[a-z] [a-z]/i]',
].map(isUntranslated);

/**
 * Needed both in the block for the whole player and in those of its layers, since a layer's list
 * replaces the general one. For `telemetry`, at index 2, `slice(3)` adds player, lesson and
 * coreplugins; `coreplugins`, the highest, adds nothing.
 */
const NOT_FOR_THE_PLAYER = ['src', 'widgets', 'sdk', 'sample-platform', 'angular', 'ionic'];
/** The player's own layers, the lowest first. */
const PLAYER_LAYERS = ['core', 'host', 'telemetry', 'player', 'lesson', 'coreplugins'];

export default tseslint.config(
  { ignores: ['dist', '.gen', '.out', '.angular', 'node_modules', 'sample-platform/files', '*.js', '*.config.ts'] },
  {
    files: ['**/*.{ts,tsx}'],
    extends: [tseslint.configs.recommended, angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: {
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', destructuredArrayIgnorePattern: '^_' }],
      'no-restricted-syntax': [
        'error',
        {
          selector:
            'ClassDeclaration:has(> Decorator[expression.callee.name=/^(Component|Directive|Injectable)$/]) > ClassBody > PropertyDefinition[accessibility!="private"][readonly!=true][static!=true]',
          message: 'Fields of components, directives and services are readonly: state that changes is a signal.',
        },
        {
          selector: 'CallExpression[callee.property.name="instant"] > Literal:first-child',
          message: 'Use translateMessage: it checks the key.',
        },
      ],
    },
  },
  {
    files: ['**/*.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
  },
  {
    files: ['{src,widgets}/**/*.html'],
    ignores: ['**/*.test.ts/**', 'src/index.html', 'src/app/gallery/**'],
    rules: { 'no-restricted-syntax': ['error', ...UNTRANSLATED] },
  },
  {
    // What needs the types. Workers and tests are left out: they would double the time.
    files: ['{src,sdk,widgets,platform,content-player}/**/*.{ts,tsx}'],
    ignores: [...TESTS, '**/*.worker.ts', 'platform/sw/**'],
    languageOptions: { parserOptions: { project: ['tsconfig.json', 'content-player/tsconfig.json'] } },
    plugins: { rxjs, 'import-x': imports },
    settings: {
      'import-x/resolver-next': [createTypeScriptImportResolver()],
      'import-x/extensions': ['.ts', '.tsx'],
      'import-x/parsers': { '@typescript-eslint/parser': ['.ts', '.tsx'] },
    },
    rules: {
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
      '@typescript-eslint/return-await': ['error', 'in-try-catch'],
      'rxjs/no-floating-observables': 'error',
      'import-x/no-cycle': ['error', { ignoreExternal: true }],
      'import-x/no-restricted-paths': ['error', { zones: [NO_PAGES] }],
      '@angular-eslint/prefer-on-push-component-change-detection': 'error',
    },
  },
  {
    // The list of licences that goes with the app is made of the dependencies.
    files: ['{src,sdk,widgets,platform,content-player}/**/*.{ts,tsx}'],
    ignores: TESTS,
    plugins: { 'import-x': imports },
    rules: { 'import-x/no-extraneous-dependencies': ['error', { devDependencies: false }] },
  },
  {
    files: ['{src,sdk,widgets}/**/*.ts'],
    ignores: TESTS,
    rules: {
      'no-restricted-globals': ['error', ...PHONE.map((name) => ({ name, message: ASK_THE_PHONE }))],
      'no-restricted-properties': ['error', ...PHONE.map((property) => ({ property, message: ASK_THE_PHONE }))],
    },
  },
  { files: ['src/**/*.ts'], rules: { ...forbid('content-player', 'sample-platform'), ...without(ALL_OF_IONIC) } },
  {
    files: ['src/**/*.ts'],
    ignores: [...TESTS, 'src/services/popover.service.ts', 'src/pipes/translate.pipe.ts'],
    rules: {
      ...without(ALL_OF_IONIC, ROUTER, ...UNTYPED),
      '@angular-eslint/component-selector': ['error', { type: 'element', prefix: 'app', style: 'kebab-case' }],
    },
  },
  {
    files: ['src/guards/*.guard.ts', 'src/services/{navigation,active-page}.service.ts'],
    rules: without(ALL_OF_IONIC, ...UNTYPED),
  },
  {
    // Style sheets know these by the names that they have.
    files: [
      'src/app/components/popups/qv-*/*.ts',
      'src/app/{language-settings,user-type-selection}/*.ts',
      'src/app/collection-detail-qrx/textbook-toc/*.ts',
      'src/directives/*.ts',
    ],
    rules: { '@angular-eslint/component-selector': 'off' },
  },
  {
    files: ['**/*.browser.test.ts', '{src,widgets}/**/*.test.ts'],
    rules: {
      'no-restricted-properties': [
        'error',
        { object: 'vi', property: 'mock', message: "In a browser it doesn't always take: hand the stand-in over." },
      ],
    },
  },
  { files: ['widgets/**/*.ts'], rules: forbid('src', 'sdk', 'platform', 'content-player', 'sample-platform') },
  { files: ['sdk/**/*.ts'], rules: forbid('src', 'widgets', 'content-player', 'sample-platform', 'angular', 'ionic') },
  {
    files: ['platform/**/*.ts'],
    rules: forbid('src', 'widgets', 'sdk', 'content-player', 'sample-platform', 'angular', 'ionic'),
  },
  {
    files: ['content-player/**/*.{ts,tsx}'],
    rules: {
      ...forbid(...NOT_FOR_THE_PLAYER),
      'no-eval': 'error',
      'no-new-func': 'error',
      'no-restricted-globals': ['error', { name: 'parent', message: 'host/ is the only door to the app.' }],
    },
  },
  ...PLAYER_LAYERS.map((layer, index) => ({
    files: [`content-player/${layer}/**/*.{ts,tsx}`],
    ignores: TESTS,
    rules: forbid(...NOT_FOR_THE_PLAYER, ...PLAYER_LAYERS.slice(index + 1)),
  })),
  {
    files: ['content-player/{core,telemetry,player,lesson}/**/*.{ts,tsx}'],
    ignores: TESTS,
    rules: {
      'no-restricted-properties': [
        'error',
        { object: 'window', property: 'parent', message: 'host/ is the only door to the app.' },
      ],
    },
  },
  {
    files: ['sample-platform/**/*.ts'],
    rules: forbid('src', 'widgets', 'sdk', 'platform', 'content-player', 'angular', 'ionic'),
  },
);
