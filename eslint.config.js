import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import house from './scripts/lint/house-rules.js'

/** `{ a, ...{ b, c } }` saves a line and hides what the record holds. */
const spreadLiteral = {
  selector: 'ObjectExpression > SpreadElement > ObjectExpression.argument',
  message: 'Write the fields into the record itself, without "...{ }".',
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
    plugins: { house: house },
    rules: {
      'house/rooms': 'error',
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
      // Unknown components draw nothing, and the types say nothing about them.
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
    // A promise that nobody awaits swallows its failure: await it, or say `void` where it tells its own.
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
          paths: [
            { name: '@/core', importNames: ['$http'], message: 'Ask the server: ask("GET /orders", ...).' },
          ],
        },
      ],
      'no-restricted-syntax': [
        'error',
        spreadLiteral,
        {
          selector: 'MemberExpression[object.name="$apiUrls"][property.name!="s3Bucket"]',
          message: 'A path of the server is declared in bridge/server and asked by `ask`.',
        },
      ],
    },
  },
  {
    // Tests stand in for parts of things.
    files: ['**/*.test.ts', '**/testing/**', 'e2e/**'],
    rules: { '@typescript-eslint/no-explicit-any': 'off' },
  },
  {
    // Crawler scripts are loaded with `require`, these too.
    files: ['main/automation/demo/crawlers/*.js'],
    rules: { '@typescript-eslint/no-require-imports': 'off' },
  },
)
