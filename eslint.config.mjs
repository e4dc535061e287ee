/*
 * Sets which folders may import from which others, and adds the shared lint presets and a check on
 * browser features. Each import ban is a tuple of path patterns, a message and, optionally, extra
 * options; `closed` turns the tuples for a set of files into one `no-restricted-imports` rule. The
 * exported list is read from top to bottom, and where two entries set the same rule for a file,
 * the later one replaces the earlier one whole.
 */
import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'
import { knownEverywhere } from './scripts/unknown.mjs'

/** Who may import whom: see each folder's line. */
const closed = (files, ...groups) => ({
  files,
  rules: {
    'no-restricted-imports': [
      'error',
      { patterns: groups.map(([group, message, names]) => ({ group, message, ...names })) },
    ],
  },
})
const backend = [['**/backend/**', '@backend/**'], 'Nothing imports the back-end.']
const app = [['@/*', '**/app/**'], 'Pages are known by name alone.']
const phone = [['@phone/*', '**/phone/**'], 'The phone belongs to the app.']
const shell = [['@phone/shell/**', '**/phone/shell/**'], 'Pages use the page side of the phone.']
const typebox = [['@sinclair/typebox'], 'fields.ts has types whose texts and lists have bounds.']
/**
 * `importNames` narrows the ban to `Popup`; other components of the library may still be imported.
 */
const popups = [['vant'], 'A Panel has the back key by itself.', { importNames: ['Popup'] }]
/** They lie over a window as a frame of their own, which the phone closes. */
const ownFrames = ['app/**/*{Pop,POP,Picker}.vue']

export default ts.config(
  { ignores: ['dist/', 'node_modules/', '.setup/', 'test-results/'] },
  js.configs.recommended,
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  prettier,
  {
    languageOptions: { globals: { ...globals.browser, ...globals.node } },
    rules: {
      'no-undef': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      'vue/no-v-html': 'error',
    },
  },
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },
  {
    files: ['{app,phone,contract}/**'],
    ignores: ['**/*.test.ts'],
    // phone/older.ts brings the first ones; who uses the next two can do without; the last are names of ours as well.
    rules: knownEverywhere(
      ...['at', 'checkVisibility', 'findLast', 'hasOwn', 'inert', 'timeout'],
      ...['requestIdleCallback', 'userActivation'],
      ...['popover', 'share', 'show', 'take'],
    ),
  },
  closed(['app/**'], backend, shell, popups),
  closed([...ownFrames, 'app/parts/Panel.vue', 'app/framework/SampleScreen.vue'], backend, shell),
  closed(['phone/**'], backend, app),
  closed(['contract/**'], backend, app, phone, typebox),
  closed(['contract/{action,fields}.ts'], backend, app, phone),
  closed(['backend/**'], app, phone),
  closed(['tests/**'], backend),
)
