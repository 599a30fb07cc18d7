import { comparePeople, wholeNumber } from '@bridge/imports/person'
import { digitsOf } from '@bridge/imports/numbers'
import { $dialog, escapeHtml } from '@/core'
import { fetchAllClients } from './find-clients'

interface Person {
  /** Of a stored client. */
  id?: number
  name?: string | null
  number?: string | null
}

/** Maximum number of searches. They use the birthday, which finds numbers with and without a hyphen. */
const MOST_SEARCHED = 3

/** Asks before a number gets a second name: a typing slip would register the client twice. */
export async function mayShareNumber(people: readonly Person[]): Promise<boolean> {
  const numbered = people.filter(({ number }) => wholeNumber(number))
  const searches = new Set(numbered.map(({ number }) => digitsOf(number).slice(0, 6)))
  let known: Person[]
  try {
    const words = searches.size > MOST_SEARCHED ? [''] : [...searches]
    known = (await Promise.all(words.map((word) => fetchAllClients('', word)))).flat()
  } catch (error) {
    console.warn('같은 번호의 고객 조회 실패:', (error as Error).message)
    return true
  }
  const shared = numbered.flatMap(({ id, name, number }) => {
    const isHolder = (client: Person) =>
      client.id !== id &&
      comparePeople({ name, number }, { name: client.name, number: client.number }) === 'same number'
    const holder = known.find(isHolder)
    return holder ? [{ name, number, holder: holder.name }] : []
  })
  if (!shared.length) return true
  const bold = (text?: string | null) => `<b>${escapeHtml(text ?? '')}</b>`
  const lines = shared.map(
    ({ name, number, holder }) =>
      `${bold(name)} 님의 번호(${escapeHtml(number ?? '')})는 ${bold(holder)} 고객의 번호로 등록되어 있습니다.`,
  )
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '같은 번호의 고객이 있습니다',
    html: `${lines.join('<br>')}<br><br>이름이나 번호를 잘못 입력했다면 취소하고 고쳐주세요.`,
    ok: '그대로 진행',
    cancel: '취소',
    focus: 'cancel',
    width: '480px',
  })
  return answer === 'ok'
}
