import { ref } from 'vue'
import { $dialog, $format, $globalState, searchAddress } from '@/core'
import type { PickedClient, PickedInstitution } from '../pickers/picked'
import { addressesOf } from '../shared/addresses'
import { promptNameTagSplit } from '@/core/order/name-tag'
import { readStaffNames } from '@/core/order/staff'
import { clearPersonalFields, fillFromClient, isSameCustomer } from './customer'
import type { OrderDraft } from './order-draft'

interface ClientPickOptions {
  /** The user has seen the client's earlier orders and decided what to copy. */
  historyHandled?: boolean
}

/** Fills in picked clients, institutions and addresses. */
export function useCustomer(draft: OrderDraft) {
  const { client_data_obj: client, postcode_obj: addresses } = draft
  const leftHooks: (() => void)[] = []
  const pickedHooks: ((client: PickedClient, options: ClientPickOptions) => void | Promise<void>)[] = []

  /** Runs before another client replaces the last one. */
  const onClientLeft = (hook: () => void) => void leftHooks.push(hook)
  /** Runs after a picked client has been filled in; the pick waits for it. */
  const onClientPicked = (hook: (typeof pickedHooks)[number]) => void pickedHooks.push(hook)

  async function handleClientDetail(picked: PickedClient, options: ClientPickOptions = {}): Promise<void> {
    const { lastClient } = draft
    const isNamesake = Boolean(lastClient?.id && picked.id && lastClient.id !== picked.id)
    // A typed customer with a number counts as a client, too.
    const before = lastClient ?? (client.number ? client : null)
    if (before && (isNamesake || !isSameCustomer(before, picked))) leftHooks.forEach((hook) => hook())
    if (isNamesake || !isSameCustomer(client, picked)) {
      clearPersonalFields(client)
      if (client.centername === lastClient?.center_name) client.centername = ''
      // If the new client has no manager, the form keeps its own, which must not be the last client's.
      if (client.manager === lastClient?.manager) client.manager = $globalState.manager_name
      for (const claim of draft.claimHistoryForCopy) claim._selected = false
    }
    draft.lastClient = { ...picked }
    Object.assign(addresses, addressesOf({ ...picked }))
    fillFromClient(client, { ...picked })
    for (const hook of pickedHooks) await hook(picked, options)
  }

  /** The institution becomes the customer. The typed number stays. */
  function handleCompanyDetail({ company, address2, phone2 }: PickedInstitution) {
    if (!company) return
    if (client.name !== company) clearPersonalFields(client)
    // Postcode and detail of a client's address do not fit the institution's.
    const { lastClient } = draft
    if (lastClient?.address && lastClient.address === addresses.address1) {
      Object.assign(addresses, { postcode1: '', detailAddress1: '' })
    }
    Object.assign(client, { centername: company, name: company, phone1: $format.phone(phone2) })
    addresses.address1 = address2
    void $dialog.alert('success', '거래처 선택 완료', '거래처 정보가 성공적으로 선택되었습니다.', {
      brief: true,
    })
  }

  const openDaumPostcode = (which: 1 | 2) =>
    searchAddress(({ zonecode, address, buildingName = '' }) => {
      Object.assign(
        addresses,
        which === 1
          ? { postcode1: zonecode, address1: address, detailAddress1: buildingName }
          : { postcode2: zonecode, address2: address, detailAddress2: buildingName },
      )
    })

  const manager = ref<string[]>([])
  async function getManager() {
    const names = await readStaffNames().catch(() => null)
    manager.value = names ?? [$globalState.manager_name].filter(Boolean)
    // A copied order may name somebody who has left the company.
    if (names && !names.includes(client.manager)) client.manager = $globalState.manager_name
  }

  return {
    onClientLeft,
    onClientPicked,
    handleClientDetail,
    handleCompanyDetail,
    openDaumPostcode,
    offerNameTagSplit: () => promptNameTagSplit(client),
    /** The names of the company's staff. */
    manager,
    getManager,
  }
}
export type Customer = ReturnType<typeof useCustomer>
