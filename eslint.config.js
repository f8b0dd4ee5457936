import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

/** The layers: the folders that a folder may not import from, by alias or by relative path. */
const forbid = (...folders) => ({
  'no-restricted-imports': [
    'error',
    {
      patterns: [
        {
          regex: `^(@(${folders.join('|')})(/|$)|(\\.\\./)+(${folders.join('|')})/)`,
          message: 'Imports go down only: src, widgets, sdk, platform.',
        },
      ],
    },
  ],
});

export default tseslint.config(
  { ignores: ['dist', '.gen', '.out', '.angular', 'node_modules', '*.js', '*.config.ts'] },
  {
    files: ['**/*.ts'],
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
      ],
    },
  },
  {
    files: ['**/*.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
  },
  {
    files: ['src/**/*.ts'],
    rules: {
      ...forbid('content-player', 'sample-platform'),
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          paths: [
            {
              name: '@ionic/angular',
              message:
                "Import from '@ionic/angular/ion-content' and the like: this one loads every control at the start.",
              allowTypeImports: true,
            },
          ],
        },
      ],
    },
  },
  { files: ['widgets/**/*.ts'], rules: forbid('src', 'sdk', 'platform', 'content-player', 'sample-platform') },
  { files: ['sdk/**/*.ts'], rules: forbid('src', 'widgets', 'content-player', 'sample-platform', 'angular', 'ionic') },
  {
    files: ['platform/**/*.ts'],
    rules: forbid('src', 'widgets', 'sdk', 'content-player', 'sample-platform', 'angular', 'ionic'),
  },
  { files: ['content-player/**/*.ts'], rules: forbid('src', 'widgets', 'sdk', 'sample-platform', 'angular', 'ionic') },
  {
    files: ['sample-platform/**/*.ts'],
    rules: forbid('src', 'widgets', 'sdk', 'platform', 'content-player', 'angular', 'ionic'),
  },
);
