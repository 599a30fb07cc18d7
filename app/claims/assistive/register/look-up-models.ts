/*
 * Asks the insurer's site for the models of the chosen kinds through `askPublicSite`, and turns
 * the answer into listed models. A notification tells whether the list is complete.
 */
import { BUILTIN_ENGINE } from '@bridge/index'
import { $notify } from '@/core'
import { listedModels, type ListedModel } from './listed-model'
import { askPublicSite, reportFailure } from './public-site'

const NAME = '공단 보장구 이관'

/** Looks up the insurer's models of these kinds. Null after a failure, which is already reported. */
export async function lookUpModels(kinds: readonly string[]): Promise<ListedModel[] | null> {
  const result = await askPublicSite({
    name: NAME,
    opening: `선택한 ${kinds.length}개 품목을 조회합니다.`,
    task: { type: 'nhis-model-register', selectedItems: [...kinds], engine: BUILTIN_ENGINE },
    steps: ['nhis-model-register'],
    busy: { title: '공단 품목 조회 중...', text: `선택된 ${kinds.length}개 품목을 조회합니다.` },
    refused: '조회 실패',
    fallbackText: '공단 품목 조회 중 오류가 발생했습니다.',
  })
  if (!result) return null
  // Without this check `listedModels` would turn a missing list into an empty one, and the lookup
  // would be announced as a success with 0 products.
  if (!Array.isArray(result.products)) {
    await reportFailure(NAME, '조회 실패', '공단 응답에 목록이 없습니다.')
    return null
  }
  const models = listedModels(result.products)
  // An incomplete list is still returned. If 47 models were read and 3 are missing, the user gets
  // a warning and the 47.
  const missing = result.missingTotal ?? 0
  if (missing > 0) {
    const text = `${models.length}개 조회 — 공단 표기보다 ${missing}건 적습니다.`
    $notify('warning', `${NAME} 완료 (일부 누락)`, text)
  } else {
    $notify('success', `${NAME} 완료`, `${kinds.length}개 품목에서 ${models.length}개 제품을 조회했습니다.`)
  }
  return models
}
