import { ref } from 'vue'
import { $dialog, $globalState, searchAddress } from '@/core'
import type { PickedClient, PickedInstitution } from '../pickers/picked'
import { addressesOf } from '../shared/addresses'
import { promptNameTagSplit } from '@/core/order/name-tag'
import { shownPhone } from '../shared/phone'
import { fetchStaffNames } from '@/core/order/staff'
import { clearPersonalFields, fillFromClient, isSameCustomer } from './customer'
import type { OrderDraft } from './order-draft'

interface ClientPickOptions {
  /** The user has seen the client's earlier orders, and what is to be taken over follows by itself. */
  historyHandled?: boolean
}

/** Who the order is for: picked, found by address, or typed. */
export function useCustomer(draft: OrderDraft) {
  const { client_data_obj: client, postcode_obj: addresses } = draft
  const leftHooks: (() => void)[] = []
  const pickedHooks: ((client: PickedClient, options: ClientPickOptions) => void | Promise<void>)[] = []

  /** Runs when another client is about to take the place of the last one, before any field changes. */
  const onClientLeft = (hook: () => void) => void leftHooks.push(hook)
  /** Runs once a picked client is in the form; the pick waits for it. */
  const onClientPicked = (hook: (typeof pickedHooks)[number]) => void pickedHooks.push(hook)

  async function handleClientDetail(picked: PickedClient, options: ClientPickOptions = {}): Promise<void> {
    const { lastClient } = draft
    const isNamesake = Boolean(lastClient?.id && picked.id && lastClient.id !== picked.id)
    // Whoever was typed in with a number is somebody, too.
    const before = lastClient ?? (client.number ? client : null)
    if (before && (isNamesake || !isSameCustomer(before, picked))) leftHooks.forEach((hook) => hook())
    if (isNamesake || !isSameCustomer(client, picked)) {
      clearPersonalFields(client)
      if (client.centername === lastClient?.center_name) client.centername = ''
      // Somebody stays in charge where the client has nobody, but not whoever is in charge of the last one.
      if (client.manager === lastClient?.manager) client.manager = $globalState.manager_name
      for (const claim of draft.claimHistoryForCopy) claim._selected = false
    }
    draft.lastClient = { ...picked }
    Object.assign(addresses, addressesOf({ ...picked }))
    fillFromClient(client, { ...picked })
    for (const hook of pickedHooks) await hook(picked, options)
  }

  /** The order is entered for the institution; the number that was typed stays. */
  function handleCompanyDetail({ company, address2, phone2 }: PickedInstitution) {
    if (!company) return
    if (client.name !== company) clearPersonalFields(client)
    // Postal code and detail that came with a client's address belong to no other one.
    const { lastClient } = draft
    if (lastClient?.address && lastClient.address === addresses.address1) {
      Object.assign(addresses, { postcode1: '', detailAddress1: '' })
    }
    Object.assign(client, { centername: company, name: company, phone1: shownPhone(phone2) })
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
  const getManager = async () => void (manager.value = await fetchStaffNames())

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
