import { withoutSpaces } from '@bridge/imports/person'
import { $dialog } from '@/core'

type NameOf<Fields> = keyof Fields & string

/**
 * An account number or a signature belongs to the person under whose name it was entered. After a change of name, the
 * user says whether it is still the same person. Another person begins with empty fields.
 *
 *     const owners = useOwners(fields, { holder_name: ['account_no', 'sign_holder_img'] })
 *     <input v-model="fields.holder_name" @change="owners.checkName('holder_name')" />
 */
export function useOwners<Fields extends object>(
  fields: Fields,
  owned: { readonly [Name in NameOf<Fields>]?: readonly NameOf<Fields>[] },
  blank: Partial<Fields> = {},
) {
  const names = new Map<NameOf<Fields>, unknown>()
  let isAsking = false
  return {
    /** A question is open: nothing may be sent. */
    get isAsking() {
      return isAsking
    },
    /** Call it after a record was loaded or filled in: its names are not changes by the user. */
    acceptNames() {
      for (const name of Object.keys(owned) as NameOf<Fields>[]) names.set(name, fields[name])
    },
    /** Call it after the user has changed a name. Returns true if it is another person, whose fields are now empty. */
    async checkName(name: NameOf<Fields>): Promise<boolean> {
      const [before, now] = [names.get(name), fields[name]]
      if (!withoutSpaces(now) || withoutSpaces(now) === withoutSpaces(before)) return false
      names.set(name, now)
      const theirs = owned[name]!.filter((field) => fields[field])
      if (!withoutSpaces(before) || !theirs.length) return false
      isAsking = true
      const answer = await $dialog.confirm({
        kind: 'question',
        title: '같은 분인가요?',
        text: `${String(before)} → ${String(now)}\n이미 적은 계좌와 서명 등은 ${String(before)}님의 것입니다.`,
        ok: '이름만 수정',
        other: '다른 분 (비우기)',
        cancel: '되돌리기',
        danger: 'other',
        focus: 'none',
        width: '460px',
      })
      isAsking = false
      if (answer === 'other') for (const field of theirs) fields[field] = blank[field] ?? ('' as never)
      else if (answer === null) names.set(name, (fields[name] = before as never))
      return answer === 'other'
    },
  }
}
