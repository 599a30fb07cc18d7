import { BUILTIN_ENGINE } from '@bridge/index'
import { $dialog, $notify, companyKey, getEnvironmentConfig } from '@/core'
import { storedToken } from '@/core/session/token'
import { listedModels, type ListedModel } from './listed-model'
import { askPublicSite, reportFailure } from './public-site'

const NAME = '공단 고시금액 저장'

/** The devices are saved first, then their prices. Each step can fail by itself. */
interface StoredPrices {
  saveResult?: { message?: string } | null
  saveError?: string | null
  matchResult?: { message?: string; unmatchedProducts?: unknown } | null
  matchError?: string | null
}

const together = (texts: (string | false | null | undefined)[]) => texts.filter(Boolean).join(' / ')

/**
 * Copies the insurer's devices and notice prices to the server. Returns the devices that the server does not know, or null
 * after a failure, which is already reported.
 */
export async function storeNoticePrices(): Promise<ListedModel[] | null> {
  const result = await askPublicSite({
    name: NAME,
    opening: '공단에서 품목과 고시가격을 가져옵니다. 몇 분 걸립니다.',
    task: {
      type: 'nhis-notice-price-save',
      apiUrl: getEnvironmentConfig().corvanta,
      companykey: companyKey(),
      token: storedToken() ?? '',
      engine: BUILTIN_ENGINE,
    },
    steps: ['nhis-notice-price', 'nhis-notice-price-match'],
    busy: { title: '공단 고시금액 저장 중...', text: '공단에서 품목과 고시가격을 가져오고 있습니다.' },
    refused: '저장 실패',
    fallbackText: '공단 고시금액 저장 중 오류가 발생했습니다.',
  })
  if (!result) return null

  const { saveResult, saveError, matchResult, matchError } = result as StoredPrices
  const errors = together([
    saveError && `품목 저장 실패: ${saveError}`,
    matchError && `고시가격 매칭 실패: ${matchError}`,
  ])
  if (errors && !saveResult && !matchResult) {
    await reportFailure(NAME, '저장 실패', errors)
    return null
  }
  const done = together([
    saveResult && `품목 저장: ${saveResult.message ?? ''}`,
    matchResult && `고시가격 매칭: ${matchResult.message ?? ''}`,
  ])
  const text = done || '처리가 완료되었습니다.'
  if (errors) {
    $notify('warning', `${NAME} 완료 (일부 실패)`, errors)
    await $dialog.alert('warning', '저장 완료', `${text}\n${errors}`)
  } else {
    $notify('success', `${NAME} 완료`, text)
    await $dialog.alert('success', '저장 완료', text)
  }
  return listedModels(matchResult?.unmatchedProducts)
}
