/*
 * Sets up two lookups on the insurer's public site that need no claim form. One reads the listed
 * models for the item kinds chosen in the task and returns them; the other hands over to
 * `savePrices`, which also stores what it reads. Both come from the same `flow`, which takes a log
 * label, a fallback error text and the work to do.
 */
import type { AssistiveItemKind } from '@bridge'
import { lookUpKinds, type KindList } from '../public-site/kind-lookup'
import { createPublicSiteBrowser } from '../public-site/lookup'
import { hasAnyValue } from '../public-site/table-rules'
import { savePrices } from './lookup-prices'

/**
 * The Record type makes the compiler demand a code for each kind, so a new kind cannot be
 * forgotten here.
 */
const ITEM_CODE_MAP: Record<AssistiveItemKind, string> = {
  '전동휠체어(가군)': '1704',
  '전동휠체어(나군)': '1711',
  '전동휠체어(다군)': '1712',
  '의료용 스쿠터': '1705',
  몸통지지보행차: '1713',
  '자세보조용구(앉기형)': '1810',
  '자세보조용구(서기형)': '1811',
  보청기: '3101',
  이동식전동리프트: '1710',
  욕창예방방석: '1820',
  욕창예방매트리스: '1821',
  '수동휠체어(일반형)': '1822',
  '수동휠체어(유모차형)': '1826',
}

const models = {
  type: 'nhis-model-register',
  title: '공단 보장구 모델 목록',
  path: '/nhis/policy/retrieveModelList.do',
  kindList: '#pumMokCd',
  codes: ITEM_CODE_MAP,
  searchButton: 'button.btn.lg.navy[onclick*="fn_retrieveJeonDongProductList"]',
  searchFn: 'fn_retrieveJeonDongProductList',
  rows: 'table.board-table tbody tr',
  fields: {
    itemName: '보조기기품목명',
    itemCode: '품목관리번호',
    modelName: /모델명/,
    noticePrice: '고시가격',
  },
  // Rows that have only a price, or nothing at all, are dropped.
  keepIf: (row) => hasAnyValue(row, ['itemName', 'itemCode', 'modelName']),
} satisfies KindList<'itemName' | 'itemCode' | 'modelName' | 'noticePrice'>

const flow = createPublicSiteBrowser()

/** Reads the assistive devices that the insurer lists, by item kind. Stores nothing. */
export const modelRegister = flow(
  '보장구이관',
  '공단 보장구 모델 목록 조회 중 오류가 발생했습니다. 잠시 후 다시 시도해 주세요.',
  ({ selectedItems }, lookup) => lookUpKinds(lookup, models, selectedItems),
)

/** Reads products and notice prices, and stores them on the central server. */
export const noticePriceSave = flow(
  '고시금액저장',
  '공단 고시금액 조회 중 오류가 발생했습니다. 잠시 후 다시 시도해 주세요.',
  savePrices,
)
