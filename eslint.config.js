import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import project from './scripts/lint/layers.js'

/** `{ a, ...{ b, c } }` saves a line but hides the record's fields. */
const spreadLiteral = {
  selector: 'ObjectExpression > SpreadElement > ObjectExpression.argument',
  message: 'Write the fields directly into the object, without "...{ }".',
}

export default ts.config(
  { ignores: ['dist/**', 'release/**', 'data/**', 'templates/**', 'assets/**', 'node_modules/**'] },
  ...ts.configs.recommended,
  ...vue.configs['flat/essential'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
  },
  {
    plugins: { project },
    rules: {
      'project/layers': 'error',
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
      // Unknown components render nothing, and the type check does not report them.
      'vue/no-undef-components': ['error', { ignorePatterns: ['RouterLink', 'RouterView'] }],
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none' },
      ],
      '@typescript-eslint/no-unused-expressions': 'off',
      'no-console': 'off',
      'no-restricted-syntax': ['error', spreadLiteral],
    },
  },
  {
    // Errors of a promise that is not awaited get lost. Write `void` if the called function reports them.
    files: ['**/*.{ts,vue}'],
    ignores: ['**/*.test.ts'],
    languageOptions: { parserOptions: { projectService: true, extraFileExtensions: ['.vue'] } },
    rules: { '@typescript-eslint/no-floating-promises': 'error' },
  },
  {
    files: ['app/**/*.{ts,vue}'],
    ignores: ['app/core/**', 'app/testing/**'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          paths: [{ name: '@/core', importNames: ['$http'], message: 'Use ask("GET /orders", ...).' }],
        },
      ],
      'no-restricted-syntax': [
        'error',
        spreadLiteral,
        {
          selector: 'MemberExpression[object.name="$apiUrls"][property.name!="s3Bucket"]',
          message: 'Declare the path in bridge/server and call it with `ask`.',
        },
      ],
    },
  },
  {
    // Tests use incomplete mocks.
    files: ['**/*.test.ts', '**/testing/**', 'e2e/**'],
    rules: { '@typescript-eslint/no-explicit-any': 'off' },
  },
  {
    // Crawler scripts are CommonJS modules.
    files: ['main/automation/demo/crawlers/*.js'],
    rules: { '@typescript-eslint/no-require-imports': 'off' },
  },
)
