import { list, maybe, record, takes } from './path'

/** A file of an order, as the server keeps it. */
export interface OrderImage {
  id?: number | string
  /** Its name in the store; a new one after renaming. */
  key: string
  fileName?: string
  originalname?: string
  /** The kind of paper, such as "처방전". */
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
  'GET /getOrderImage/:orderId': takes().gives({ data: record<{ images: OrderImage[] }>() }),
  'POST /orderImageUpload/:orderId': takes<{ images: File; documentType?: string }>(null, {
    sends: 'form',
  }).gives({ data: { imageUrls: list<{ key: string; url?: string }>() } }),
  'POST /orderImageDelete': takes<{ orderId: number; imageKey: string }>(),
  'PUT /orderImageUpdate': takes<{
    orderId: number
    imageKey: string
    updateType: 'fileName' | 'tag'
    fileName: string
    tag?: string
  }>().gives({ data: maybe<{ url?: string; key?: string }>() }),
}
