import { mayBeCarriedOut } from './write'

/**
 * Creates a record once, however often the user tries. Where an attempt got no answer, the record may be there all the
 * same: `find` looks for it, at once and before the next attempt.
 */
export function createOnce<Input, Made>(
  create: (input: Input) => Promise<Made>,
  find: (input: Input) => Promise<Made | undefined>,
): (input: Input) => Promise<Made> {
  let isUnsure = false
  return async (input) => {
    let made = isUnsure ? await find(input) : undefined
    try {
      made ??= await create(input)
    } catch (error) {
      if (!mayBeCarriedOut(error)) throw error
      isUnsure = true
      made = await find(input).catch(() => undefined)
      if (!made) throw error
    }
    isUnsure = false
    return made
  }
}
