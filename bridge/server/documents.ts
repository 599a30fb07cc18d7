/*
 * Declares the requests that list, upload, delete and relabel the images of an order, which are
 * addressed by storage key rather than by `id`.
 */
import { accepts, list, optional } from './path'

export interface OrderImage {
  id?: number | string
  /** The storage key. It changes when the file is renamed. */
  key: string
  fileName?: string
  originalname?: string
  /** The type of document, such as "처방전". */
  tag?: string | null
  uploadDate?: string
  createdAt?: string
  url?: string
  location?: string
  thumbUrl?: string
  type?: string
  size?: number
}

export const documentPaths = {
  'GET /getOrderImage/:orderId': accepts().returns({ data: { images: list<OrderImage>() } }),
  'POST /orderImageUpload/:orderId': accepts<{ images: File; documentType?: string }>(null, {
    sends: 'form',
  }).returns({ data: { imageUrls: list<{ key: string; url?: string }>() } }),
  'POST /orderImageDelete': accepts<{ orderId: number; imageKey: string }>(),
  'PUT /orderImageUpdate': accepts<{
    orderId: number
    imageKey: string
    /**
     * Selects what changes. `fileName` is required even for a 'tag' update; the reply may carry a
     * new `key`, which later requests then need.
     */
    updateType: 'fileName' | 'tag'
    fileName: string
    tag?: string
  }>()
    .returns({ data: optional<{ url?: string; key?: string }>() })
    .edits(),
}
