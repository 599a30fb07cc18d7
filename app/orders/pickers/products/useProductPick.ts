/*
 * Turns clicks in the product picker into order lines, one click at a time. A stock row passes the
 * checks for source, rental and trade, and then becomes the parts of a set, one more piece on an
 * existing line, or a new line. A catalogue item needs fewer checks and is added directly. The
 * lines belong to the opener: they are read through lines(), and results are reported through add
 * and raised.
 */
import { nextTick, onBeforeUnmount } from 'vue'
import { $toast, ask } from '@/core'
import { commaList } from '@/core/order/comma-list'
import { addPiece, isOneDevice, type Item, type OrderLine } from '@/core/order/line'
import { lineOfItem, linesOfSet } from '@/core/order/line-sources'
import { EITHER_TRADE, type Trade } from '@/core/order/order-record'
import { toCatalogLine, type CatalogItem } from './catalog-item'
import { lineToRaise, OWN_STOCK, sourceConflict, tradeConflict } from './pick-rules'
import type { StockRow } from './stock-row'
import { isRespiratoryItem, type useRentalCheck } from './useRentalCheck'

const showToast = (kind: 'success' | 'warning' | 'error', text: string) => $toast[kind](text)

/** Colours and sizes to choose from. Own items contain them; those of insured items are loaded. */
async function choicesOf({ item }: StockRow): Promise<Pick<Item, 'colors' | 'sizes'>> {
  if (item.from === 'stock') return item
  try {
    const wanted = { target: item.target, number: item.code }
    const { result } = await ask('POST /orderupproductload', wanted, { silent: true })
    const found = result?.[0]
    return { colors: commaList(found?.color), sizes: commaList(found?.size) }
  } catch (error) {
    // A failure does not stop the pick. The item is added without choices, and the message tells
    // the user to add it again if it needs a colour or size.
    console.error('품목 옵션 조회 실패:', (error as Error).message)
    const text = '색상이나 사이즈를 골라야 하는 품목이면 지우고 다시 추가해주세요.'
    $toast.warning('색상·사이즈를 불러오지 못했습니다.', text)
    return { colors: [], sizes: [] }
  }
}

interface Opener {
  /** The order's own lines. */
  lines: () => OrderLine[]
  add: (line: OrderLine) => void
  /**
   * Called instead of add when the pick went to a line that the order already has.
   */
  raised: (line: OrderLine) => void
}

/** Turns picked rows into order lines, or shows why it cannot. */
export function useProductPick(opener: Opener, rental: ReturnType<typeof useRentalCheck>) {
  // Turns false on unmount, so that waiting picks no longer change the order.
  let isOpen = true
  onBeforeUnmount(() => (isOpen = false))

  /** Picks run one after the other, so that the second click of a double click finds the line of the first. */
  let picks = Promise.resolve()
  function inTurn(pick: () => Promise<void> | void): Promise<void> {
    // A rejection would stay in this chain and skip the picks after it, which is why productDetail
    // catches errors inside its own pick.
    picks = picks.then(async () => {
      if (isOpen) await pick()
      // Lets Vue flush the updates of this pick before the next one reads the lines.
      await nextTick()
    })
    return picks
  }

  /** Sale or rental; null until the user has chosen. */
  const tradeOf = (row: StockRow) =>
    (row.target === EITHER_TRADE ? row.selected_target || null : row.target) as Trade | null

  async function pickRow(row: StockRow) {
    const wrongSource = sourceConflict(opener.lines(), OWN_STOCK)
    if (wrongSource) return showToast('warning', wrongSource)
    // This can wait for a dialog, so the checks after it read the lines afresh instead of reusing
    // an earlier list.
    if (isRespiratoryItem(row.item) && !(await rental.checkOxygenRental(row))) return
    // A set without listed parts is not split up; it continues like a single item.
    if (row.isSet && row.set_items?.length) {
      const notSold = tradeConflict(opener.lines(), '구입')
      if (notSold) return showToast('warning', notSold)
      linesOfSet(row).forEach(opener.add)
      return showToast('success', `${row.set_name || row.name3 || '세트'} 세트 구성품이 추가되었습니다.`)
    }
    const trade = tradeOf(row)
    if (!trade) return showToast('warning', '구입 또는 대여를 선택해주세요.')
    const wrongTrade = tradeConflict(opener.lines(), trade)
    if (wrongTrade) return showToast('warning', wrongTrade)

    const line = lineToRaise(opener.lines(), row.item, trade)
    if (line) {
      // A single device cannot have a second piece, so this test must come before addPiece. Either
      // the loaded unit list or the item with its trade can identify it.
      const isDevice = rental.isUnit(row) || isOneDevice({ item: row.item, trade })
      if (isDevice) return showToast('warning', '이미 주문에 있는 산소발생기입니다.')
      if (!addPiece(line)) return showToast('warning', '더 추가할 수 없는 수량입니다.')
      opener.raised(line)
      return showToast('success', `${row.name2} 수량이 증가되었습니다.`)
    }
    const { colors, sizes } = await choicesOf(row)
    // The picker may have closed while the choices were loading.
    if (!isOpen) return
    opener.add(lineOfItem({ ...row.item, colors, sizes }, trade))
    showToast('success', `${row.name2} 품목이 추가되었습니다.`)
  }

  return {
    /** Picks the row as it was at the time of the click. */
    productDetail: (row: StockRow) => {
      // The pick may wait in the queue while the user changes the row, for example its
      // selected_target. The copy keeps the state at the click.
      const pressed = { ...row }
      return inTurn(async () => {
        try {
          await pickRow(pressed)
        } catch (error) {
          console.error('품목 추가 실패:', (error as Error).message)
          const what = pressed.isSet ? '세트 정보를' : '제품 정보를'
          showToast('error', `${what} 불러오는데 실패했습니다.`)
        }
      })
    },
    selectCatalogProduct: (item: CatalogItem) =>
      inTurn(() => {
        // Catalogue items are for sale only, so they are checked as '구입'. A source conflict is
        // shown before a trade conflict.
        const refusal =
          sourceConflict(opener.lines(), item.source ?? '') ?? tradeConflict(opener.lines(), '구입')
        if (refusal) return showToast('warning', refusal)
        opener.add(toCatalogLine(item))
        showToast('success', `${item.name} 품목이 추가되었습니다.`)
      }),
  }
}
