/*
 * Prepares partner institutions for the picker: the types on offer, a key made of name and company
 * id for ticks and updates, and the reduced shape handed on, where a missing address becomes an
 * empty string.
 */
import type { PartnerInstitution } from '@bridge/server'
import { INSTITUTION_TYPES } from '@/clients'
import { plainPhone } from '@/core/order/order-record'
import type { PickedInstitution } from '../picked'

/** Only care facilities and suppliers of assistive devices. */
export const PICKED_TYPES = INSTITUTION_TYPES.filter(({ value }) => value <= '08')

export const institutionKey = ({ company_name, company_id }: PartnerInstitution): string =>
  `${company_name}_${company_id}`

export const toPickedInstitution = (institution: PartnerInstitution): PickedInstitution => ({
  company: institution.company_name,
  address2: institution.address ?? '',
  phone2: plainPhone(institution.tel),
})
