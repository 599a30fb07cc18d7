/** Environment switches that choose an engine or what it shows. */
type AutomationSwitch =
  | 'USE_PW_DIABETES'
  | 'USE_PW_ASSISTANCE'
  | 'USE_PW_NHIS_REGISTER'
  | 'NHIS_REGISTER_HEADLESS'
  | 'NHIS_PW_VERBOSE'
  | 'NHIS_PW_TIMING'

const read = (name: AutomationSwitch) => (process.env[name] ?? '').trim().toLowerCase()

export const isSwitchedOn = (name: AutomationSwitch) => ['on', '1', 'true'].includes(read(name))
export const isSwitchedOff = (name: AutomationSwitch) => ['off', '0', 'false'].includes(read(name))
