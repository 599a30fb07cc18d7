/*
 * Pins down how environment switches and task types select between the program's own flows and the
 * crawler scripts. The tables call the pure functions of the engine choice directly, with the
 * variables stubbed for each row.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { BUILTIN_ENGINE } from '@bridge'
import { isBuiltinClaimEngineOn, scriptCategory, useBuiltinNhisRegister } from './engine-choice'

// Keeps a stubbed switch from leaking into the next row.
afterEach(() => vi.unstubAllEnvs())

// 'False ' must count as off despite its capital and trailing space. The assistance claim stays on
// because it has its own switch, and 'toString' guards against finding inherited object members.
test.each([
  ['diabetes-claim', undefined, true],
  ['diabetes-claim', 'False ', false],
  ['diabetes-claim', 'yes', true],
  ['assistance-claim', 'off', true],
  ['oxygen-claim', undefined, false],
  ['toString', undefined, false],
])('claim %s with USE_PW_DIABETES=%s runs on our own flow: %s', (type, value, own) => {
  vi.stubEnv('USE_PW_DIABETES', value)
  expect(isBuiltinClaimEngineOn(type)).toBe(own)
})

// A switch that is set wins in both directions: ' ON' works without an engine, and '0' overrules
// one.
test.each([
  [undefined, '', false],
  [undefined, BUILTIN_ENGINE, true],
  [' ON', '', true],
  ['0', BUILTIN_ENGINE, false],
])(
  'register lookup with USE_PW_NHIS_REGISTER=%s and engine "%s" runs on our own flow: %s',
  (value, engine, own) => {
    vi.stubEnv('USE_PW_NHIS_REGISTER', value)
    expect(useBuiltinNhisRegister({ engine })).toBe(own)
  },
)

test.each([
  ['download-diabetes-template', 'claim'],
  ['download-oxygen-template', 'migration'],
  ['nhis-diabetes-register', 'nhis-register'],
  ['nhis-model-register', 'claim'],
  ['future-migration', 'migration'],
  ['future-claim', 'claim'],
])('scripts serve %s as "%s"', (type, category) => expect(scriptCategory(type)).toBe(category))
