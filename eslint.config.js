import vue from 'eslint-plugin-vue'
import ts from 'typescript-eslint'
import house from './scripts/lint/house-rules.js'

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
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none' },
      ],
      '@typescript-eslint/no-unused-expressions': 'off',
      'no-console': 'off',
    },
  },
  {
    // Crawler scripts are loaded with `require`, these too.
    files: ['main/automation/testing/crawlers/*.js'],
    rules: { '@typescript-eslint/no-require-imports': 'off' },
  },
)
