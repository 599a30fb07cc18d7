import { $format } from '@/core'
import { countLabel } from './history'
import { usagePeriods } from './picker/claim-choice'
import type { OxygenClaimForm } from './record'

/** Texts for the user about the next claim of an order. */

export function describeExisting(claim: OxygenClaimForm): string {
  const periods = usagePeriods(claim).map(({ label, start, end }) => `${label} ${$format.period(start, end)}`)
  return `다음 청구는 이미 등록되어 있습니다.\n${[countLabel(claim), ...periods].join(' · ')}`
}

/** "" if the patient's type is that of the claim before. */
export const describeNewType = (before: OxygenClaimForm, now: OxygenClaimForm): string =>
  before.patientType === now.patientType
    ? ''
    : `이전 청구는 ${before.patientType}, 이번 청구는 고객 정보에 따라 ${now.patientType} 자격입니다.`
