/*
 * Finds the picture of a picker row and holds it, with a copy of the row, until it is closed. The
 * address comes from the row itself or from the server.
 */
import { ref, shallowRef } from 'vue'
import { $dialog, $toast, ask, failureReason, latest } from '@/core'
import type { StockRow } from './stock-row'

/** The URL differs each time, so that the browser does not show a replaced picture from its cache. */
async function getImageUrl({ num, code }: StockRow): Promise<string | null> {
  if (!num && !code) return null
  const wanted = { productId: num || '', code: code || '' }
  const { url } = await ask('GET /productImageUrl', wanted, { silent: true })
  // An address that already has a query gets the time after '&', any other after '?'.
  return url ? `${url}${url.includes('?') ? '&' : '?'}t=${Date.now()}` : null
}

export function useProductImage() {
  const product = shallowRef<StockRow | null>(null)
  const imageUrl = ref('')
  const newest = latest()

  const closeProductImage = () => (product.value = null)

  async function showProductImage(row: StockRow) {
    if (row.isSet) return $dialog.alert('info', '이미지 미지원', '세트 품목은 이미지를 제공하지 않습니다.')
    // Closing first keeps the previous picture from standing there while the next one loads or
    // after it fails.
    closeProductImage()
    // An address marked as failed is not tried again; the server is asked instead.
    const known = !row._thumbFailed && row.image_url
    try {
      const found = await newest(known ? Promise.resolve(known) : getImageUrl(row))
      if (!found) return $toast.info('등록된 품목 이미지가 없습니다.', row.name2 || row.name3)
      imageUrl.value = found
      product.value = { ...row }
    } catch (error) {
      $toast.error('품목 이미지를 불러오지 못했습니다.', failureReason(error, ''))
    }
  }

  return { product, imageUrl, showProductImage, closeProductImage }
}
