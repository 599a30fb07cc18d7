/*
 * Describes the insurer's public list of diabetes consumables as data and hands it to the shared
 * kind lookup. `consumables` holds the address, the selectors and the column headings, and
 * `onlyMaker` adds the optional maker filter that runs before each search. The flow comes from a
 * browser creator that runs one lookup at a time.
 */
import type { DiabetesItemKind } from '@bridge'
import { messageOf } from '../common/redact'
import { lookUpKinds, type KindList } from '../public-site/kind-lookup'
import { createPublicSiteBrowser } from '../public-site/lookup'
import { selectOptionByValue, throwIfClosed, TIMEOUT } from '../public-site/paged-table'
import { hasAnyValue } from '../public-site/table-rules'

/**
 * The values are those of the options in `kindList`. A selected kind that is not a key here is
 * skipped by `lookUpKinds`.
 */
const ITEM_CODE_MAP: Record<DiabetesItemKind, string> = {
  혈당측정검사지: 'S01',
  채혈침: 'S02',
  인슐린주사기: 'S03',
  인슐린주사바늘: 'S04',
  '인슐린펌프용 주사기': 'S05',
  '인슐린펌프용 주사바늘': 'S06',
  '연속혈당측정용 전극(센서)': 'S07',
}

const consumables = {
  type: 'nhis-diabetes-register',
  title: '당뇨 공단 품목 등록',
  path: '/nhis/policy/retrieveDiabmlPatCsmpMtatxRegPrdct.do',
  kindList: '#p_prdctCd',
  codes: ITEM_CODE_MAP,
  searchButton: 'button.btn.navy.md[onclick*="fn_searchRegBzofc"]',
  searchFn: 'fn_searchRegBzofc',
  rows: 'table.board-table tbody tr',
  fields: {
    productName: '소모품제품',
    productCode: '제품관리번호',
    modelName: /모델명/,
    makerName: '업소명',
  },
  // The maker is left out on purpose: a row with nothing but a maker does not name a product.
  keepIf: (row) => hasAnyValue(row, ['productName', 'productCode', 'modelName']),
} satisfies KindList<'productName' | 'productCode' | 'modelName' | 'makerName'>

const MAKERS = '#p_makingNm'

/** Limits the search to one maker. If the site does not list the maker, the search includes all makers. */
const onlyMaker =
  (maker: string): KindList<never>['narrow'] =>
  async ({ page, log }) => {
    if (!maker) return
    try {
      // Returns to the first entry before choosing, so that a maker the site doesn't list leaves
      // the search on that entry and not on an earlier choice.
      await page.locator(MAKERS).selectOption({ index: 0 }, { timeout: TIMEOUT.ELEMENT })
      await selectOptionByValue(page, MAKERS, maker)
    } catch (error) {
      // A closed page must end the lookup, not pass as a maker that could not be selected.
      throwIfClosed(page, error)
      log('warn', `제조사 선택 실패 — 전체 제조사로 조회합니다: ${maker} (${messageOf(error)})`)
    }
  }

const flow = createPublicSiteBrowser()

/** Reads the diabetes consumables that the insurer has registered. Stores nothing. */
export const diabetesRegister = flow(
  '당뇨품목등록',
  '공단 품목 조회에 실패했습니다. 잠시 후 다시 시도해 주세요.',
  ({ selectedItems, selectedMaker }, lookup) =>
    lookUpKinds(lookup, { ...consumables, narrow: onlyMaker(selectedMaker ?? '') }, selectedItems),
)
