import { refuse, type Call } from './call'
import { snakeCase } from './names'

const isThere = (value: unknown) => value !== undefined && value !== null && value !== ''
const isList = (value: unknown) => Array.isArray(value) && value.every((entry) => entry !== null)

/**
 * Refuses a request that lacks what its path cannot do without, and names it: `orderId` must be there, `products[]` must be
 * a list, and `products[]?` one where it is sent at all.
 */
export function checkNeeds(needs: string[], { input, sent }: Call): void {
  const fields = needs.flatMap((need) => {
    const [, name, list, optional] = /^(\w+)(\[\])?(\?)?$/.exec(need)!
    const value = sent[name] ?? input[snakeCase(name)]
    const fits = !isThere(value) ? optional : !list || isList(value)
    return fits ? [] : [name]
  })
  if (fields.length)
    refuse(400, `빠졌거나 형식이 맞지 않는 항목이 있습니다: ${fields.join(', ')}`, { fields })
}
