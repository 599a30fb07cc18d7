/*
 * Runs two tasks against the insurer's site, one that looks up models and one that stores devices
 * with their notice prices, and tells the user how each ended. Both wait for `withCrawlProgress`,
 * turn failures into a notification and an alert through `tellFailed`, and convert product rows
 * with `modelsOf`. Their callers get a list, which can be empty, or null if the task gave no
 * usable result.
 */
import { BUILTIN_ENGINE } from '@bridge/index'
import { $dialog, $getErrorMessage, $notify, $toast, companyKey, desktop, getEnvironmentConfig } from '@/core'
import { storedToken } from '@/core/session/token'
import { withCrawlProgress } from '../../board/with-crawl-progress'

/** A model that the insurer lists; what else its page says goes along unchanged. */
export interface ListedModel extends Record<string, unknown> {
  /** Its place in the list. */
  id: number
  itemName: string
  itemCode: string
  modelName: string
  noticePrice: string
}

/**
 * Anything but an array gives an empty list. The row is spread first, so that the index and the
 * four texts replace fields of the same name in it. The first row gets id 0.
 */
const modelsOf = (rows: unknown): ListedModel[] =>
  (Array.isArray(rows) ? (rows as Record<string, unknown>[]) : []).map((row, id) => {
    // A number becomes its text, and null or a missing field an empty string, so the four fields
    // are strings whatever the site sent.
    const text = (name: string) => String(row[name] ?? '')
    return {
      ...row,
      id,
      itemName: text('itemName'),
      itemCode: text('itemCode'),
      modelName: text('modelName'),
      noticePrice: text('noticePrice'),
    }
  })

/**
 * An empty `itemName` falls through to the category, and an empty category to the common group.
 */
export const groupOf = ({ itemName, categoryName }: ListedModel): string =>
  itemName || String(categoryName ?? '') || '기타'

const alert = (kind: 'success' | 'warning' | 'error', title: string, text: string) =>
  $dialog.alert(kind, title, text)

/**
 * Resolves to null so that callers can report and return in one statement. The notification is
 * sent first, as the alert is waited for.
 */
async function tellFailed(subject: string, title: string, text: string): Promise<null> {
  $notify('error', `${subject} 실패`, text)
  await alert('error', title, text)
  return null
}

/** Asks the insurer's public site which models of these kinds there are; null when the user knows why there is nothing. */
export async function lookUpModels(kinds: readonly string[]): Promise<ListedModel[] | null> {
  const [subject, failed] = ['공단 보장구 이관', '공단 품목 조회 중 오류가 발생했습니다.']
  if (desktop()) $toast.info(`${subject} 시작`, `선택한 ${kinds.length}개 품목을 조회합니다.`)
  try {
    const result = await withCrawlProgress(
      { type: 'nhis-model-register', selectedItems: [...kinds], engine: BUILTIN_ENGINE },
      ['nhis-model-register'],
      '공단 품목 조회 중...',
      `선택된 ${kinds.length}개 품목을 조회합니다.`,
    )
    // Ends without a message of its own, unlike a result that reports a failure.
    if (!result) return null
    // `await` keeps a rejection of the alert within this `try`. A plain `return` would let it pass
    // the `catch`.
    if (!result.success) return await tellFailed(subject, '조회 실패', result.error || failed)
    const models = modelsOf(result.products)
    // A missing count is taken as 0, that is, as a complete list. Otherwise the models found are
    // returned along with a warning.
    const missing = result.missingTotal ?? 0
    if (missing > 0) {
      const text = `${models.length}개 조회 — 공단 표기보다 ${missing}건 적습니다.`
      $notify('warning', `${subject} 완료 (일부 누락)`, text)
    } else {
      const text = `${kinds.length}개 품목에서 ${models.length}개 제품을 조회했습니다.`
      $notify('success', `${subject} 완료`, text)
    }
    return models
  } catch (error) {
    console.error('[공단 품목 등록] 크롤링 오류:', (error as Error).message)
    return tellFailed(subject, '오류 발생', $getErrorMessage(error, failed))
  }
}

/**
 * Shape of both the save and the match result. `unmatchedProducts` is read from the match result
 * alone.
 */
interface Stored {
  message?: string
  unmatchedProducts?: unknown
}

/**
 * Has the program fetch the insurer's devices with their notice prices and store them on the server. Answers those that
 * the server did not know; null when nothing was stored, which the user has been told.
 */
export async function fetchNoticePrices(): Promise<ListedModel[] | null> {
  const [subject, failed] = ['공단 고시금액 저장', '공단 고시금액 저장 중 오류가 발생했습니다.']
  if (desktop()) {
    const description = '공단에서 품목과 고시가격을 가져옵니다. 몇 분 걸립니다.'
    $toast.info(`${subject} 시작`, description)
  }
  try {
    const result = await withCrawlProgress(
      {
        type: 'nhis-notice-price-save',
        apiUrl: getEnvironmentConfig().corvanta,
        companykey: companyKey(),
        token: storedToken() ?? '',
        engine: BUILTIN_ENGINE,
      },
      ['nhis-notice-price', 'nhis-notice-price-match'],
      '공단 고시금액 저장 중...',
      '공단에서 품목과 고시가격을 가져오고 있습니다.',
    )
    if (!result) return null
    if (!result.success) return await tellFailed(subject, '저장 실패', result.error || failed)
    // Saving and matching report separately, so a result of one can come with an error of the
    // other.
    const { saveResult, matchResult, saveError, matchError } = result as {
      saveResult?: Stored | null
      matchResult?: Stored | null
      saveError?: string | null
      matchError?: string | null
    }
    const faults = [
      saveError && `품목 저장 실패: ${saveError}`,
      matchError && `고시가격 매칭 실패: ${matchError}`,
    ]
      .filter(Boolean)
      .join(' / ')
    // Counts as a failure when there is an error and neither step has a result. If the devices
    // were saved and the matching failed, the run goes on below as partly done.
    if (faults && !saveResult && !matchResult) return await tellFailed(subject, '저장 실패', faults)
    // The general text is used when neither step has a result and there was no error either.
    const done =
      [
        saveResult && `품목 저장: ${saveResult.message ?? ''}`,
        matchResult && `고시가격 매칭: ${matchResult.message ?? ''}`,
      ]
        .filter(Boolean)
        .join(' / ') || '처리가 완료되었습니다.'
    if (faults) $notify('warning', `${subject} 완료 (일부 실패)`, faults)
    else $notify('success', `${subject} 완료`, done)
    // After a partial failure the alert shows what was done on the first line and what failed on
    // the second. Without faults the filter drops the second line.
    await alert(faults ? 'warning' : 'success', '저장 완료', [done, faults].filter(Boolean).join('\n'))
    // Without a match result this is an empty list, as null is kept for runs that failed.
    return modelsOf(matchResult?.unmatchedProducts)
  } catch (error) {
    console.error('[공단 고시금액 저장] 오류:', (error as Error).message)
    return tellFailed(subject, '오류 발생', $getErrorMessage(error, failed))
  }
}
