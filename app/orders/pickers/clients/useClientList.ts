import { findClients } from '@/clients'
import { $dialog } from '@/core'
import { readStaffNames } from '@/core/order/staff'
import { useList } from '@/shell/ui'
import { clientKey, TARGETS, toPickedClient, type ClientType } from './client-record'

const TYPE_CODES: Record<ClientType, string> = { all: '', recipients: '급여', b_recipients: '비급여' }

/** The company's clients, by page. Ticks are kept across pages and searches. */
export function useClientList() {
  /** Text submitted with Enter. Only then a dialog reports an empty result; while typing, the list does. */
  let submitted = ''
  const staff = readStaffNames().catch(() => null)
  const list = useList({
    key: clientKey,
    ticks: 'kept',
    filter: { type: 'all' as ClientType, target: '' },
    failed: '고객 목록을 불러오지 못했습니다.',
    async read({ type, ...wanted }, request) {
      const { search } = wanted
      const found = await findClients({ ...wanted, type: TYPE_CODES[type] }, request)
      const names = await staff
      const rows = found.rows.map((record) => {
        const client = toPickedClient(record)
        // New orders don't get a manager who has left the company.
        return !names || names.includes(client.manager) ? client : { ...client, manager: '' }
      })
      if (search && search === submitted && !rows.length) {
        void $dialog.alert('info', '검색 결과 없음', `${search} 검색 결과가 없습니다.`)
      }
      return { ...found, rows }
    },
  })
  function changeType(type: ClientType) {
    const { target } = list.filter
    list.filter = { type, target: TARGETS[type].includes(target) ? target : '' }
    list.search = ''
    list.sort = null
  }
  return { list, changeType, noteSubmitted: (text: string) => (submitted = text) }
}
