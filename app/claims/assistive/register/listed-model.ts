/** A device in the insurer's list. All other fields are passed on unchanged. */
export interface ListedModel extends Record<string, unknown> {
  /** Index in the list. */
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
