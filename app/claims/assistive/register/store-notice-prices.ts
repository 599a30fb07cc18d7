import { BUILTIN_ENGINE } from '@bridge/index'
import { $dialog, $notify, companyKey, getEnvironmentConfig } from '@/core'
import { storedToken } from '@/core/session/token'
import { listedModels, type ListedModel } from './listed-model'
import { askPublicSite, reportFailure } from './public-site'

const NAME = '공단 고시금액 저장'

/** The program stores the devices first, then their prices; each can fail alone. */
interface StoredPrices {
  saveResult?: { message?: string } | null
  saveError?: string | null
  matchResult?: { message?: string; unmatchedProducts?: unknown } | null
  matchError?: string | null
}

const together = (texts: (string | false | null | undefined)[]) => texts.filter(Boolean).join(' / ')

/**
 * Has the program fetch the insurer's devices with their notice prices and store them on the server. Answers those that
 * the server did not know; null when nothing was stored, which the user has been told.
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
  const faults = together([
    saveError && `품목 저장 실패: ${saveError}`,
    matchError && `고시가격 매칭 실패: ${matchError}`,
  ])
  if (faults && !saveResult && !matchResult) {
    await reportFailure(NAME, '저장 실패', faults)
    return null
  }
  const done = together([
    saveResult && `품목 저장: ${saveResult.message ?? ''}`,
    matchResult && `고시가격 매칭: ${matchResult.message ?? ''}`,
  ])
  const text = done || '처리가 완료되었습니다.'
  if (faults) {
    $notify('warning', `${NAME} 완료 (일부 실패)`, faults)
    await $dialog.alert('warning', '저장 완료', `${text}\n${faults}`)
  } else {
    $notify('success', `${NAME} 완료`, text)
    await $dialog.alert('success', '저장 완료', text)
  }
  return listedModels(matchResult?.unmatchedProducts)
}
