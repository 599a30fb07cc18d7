/** A device that the insurer lists; what else its page says goes along unchanged. */
export interface ListedModel extends Record<string, unknown> {
  /** Its place in the list. */
  id: number
  itemName: string
  itemCode: string
  modelName: string
  noticePrice: string
}

export function listedModels(rows: unknown): ListedModel[] {
  if (!Array.isArray(rows)) return []
  return rows.map((row: Record<string, unknown>, id) => ({
    ...row,
    id,
    itemName: String(row.itemName ?? ''),
    itemCode: String(row.itemCode ?? ''),
    modelName: String(row.modelName ?? ''),
    noticePrice: String(row.noticePrice ?? ''),
  }))
}

export const groupOf = ({ itemName, categoryName }: ListedModel): string =>
  itemName || String(categoryName ?? '') || '기타'
