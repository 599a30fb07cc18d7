/**
 * The program's own automations and where they live. A module is loaded when its first task arrives:
 *
 *   registerFlow({ types: ['diabetes-claim'], load: async () => (await import('./diabetes/claim')).diabetesClaim })
 */
export function registerBuiltinFlows() {}
