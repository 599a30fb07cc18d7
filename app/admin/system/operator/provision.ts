/*
 * Lets a manager add an office or grant a feature to another company. Both functions check the
 * right first, then open a form dialog, and stop silently if it returns nothing. Granting sends
 * its own request afterwards, while adding an office only shows what the form returned.
 */
import type { CompanyFeature, FoundCompany } from '@bridge/server'
import { $dialog, ask, dialogLabelValueBox, mayManage, showFailure, withBusyDialog } from '@/core'
import FeatureChoice from './FeatureChoice.vue'
import OfficeForm from './OfficeForm.vue'

/** Functions of the operator for other companies. */

export const FEATURES: Record<CompanyFeature, string> = {
  diabetes: '당뇨',
  assistive: '보장구',
  virtual_account: '가상계좌',
}

export async function registerManufacturer(): Promise<void> {
  if (!(await mayManage('사업소 등록은 관리자만 가능합니다.'))) return
  const look = { title: '사업소 추가', ok: '등록', width: '520px', focus: 'first' } as const
  const office = await $dialog.form<{ name: string; userId: string; password: string }>(OfficeForm, {}, look)
  if (!office) return
  // The window shows the initial password, so a stray click beside it must not close it.
  await $dialog.alert('success', '제조사 등록 완료', undefined, {
    html: dialogLabelValueBox([
      ['제조사명 :', office.name],
      ['로그인 아이디 :', office.userId],
      ['초기 비밀번호 :', office.password],
    ]),
    closeOnBackdrop: false,
  })
}

export async function grantFeature(feature: CompanyFeature): Promise<void> {
  if (!(await mayManage('기능 등록은 관리자만 가능합니다.'))) return
  const label = FEATURES[feature]
  const look = { title: `${label} 추가 - 회사 검색`, ok: '등록', width: '550px', focus: 'first' } as const
  const company = await $dialog.form<FoundCompany>(FeatureChoice, { feature }, look)
  if (!company) return
  try {
    const grant = { companyId: company.company_id, featureType: feature }
    await withBusyDialog(`${label} 기능 등록 중...`, '', () =>
      ask('POST /registerCompanyFeature', grant, { silent: true }),
    )
  } catch (error) {
    // Returning here keeps the success message below from following a failure.
    return showFailure(error, '등록 실패', '기능 등록 중 오류가 발생했습니다.')
  }
  await $dialog.alert('success', '등록 완료', `${label} 기능이 성공적으로 등록되었습니다.`)
}
