import { registerFlow } from './flows'

/** Each module is loaded with its first task. */
export function registerBuiltinFlows() {
  registerFlow({
    types: ['diabetes-claim'],
    load: async () => (await import('./diabetes/claim')).diabetesClaim,
  })
  registerFlow({
    types: ['assistance-claim'],
    load: async () => (await import('./assistance/claim')).assistanceClaim,
  })
  registerFlow({
    types: ['nhis-diabetes-register'],
    load: async () => (await import('./diabetes/lookup')).diabetesRegister,
  })
  registerFlow({
    types: ['nhis-model-register'],
    load: async () => (await import('./assistance/lookup')).modelRegister,
  })
  registerFlow({
    types: ['nhis-notice-price-save'],
    load: async () => (await import('./assistance/lookup')).noticePriceSave,
  })
}
