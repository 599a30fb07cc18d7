/** The documents of an order, in the order of the menu. */
export const DOCUMENTS = {
  contract: { name: '산소치료서비스 표준계약서', pages: 4 },
  authorization: { name: '요양비 지급 청구 위임장', pages: 1 },
  assistance: { name: '보조기기 급여 지급청구 위임장', pages: 1 },
  assistanceClaim: { name: '보조기기 급여비 지급청구서', pages: 1 },
  hearingAidContract: { name: '보청기 표준계약서', pages: 2 },
} as const
export type DocumentKey = keyof typeof DOCUMENTS

const OF_KIND: Record<string, readonly DocumentKey[]> = {
  oxygen: ['contract', 'authorization'],
  diabetes: ['authorization'],
  assistance: ['assistance', 'assistanceClaim', 'hearingAidContract'],
}

/** The most likely document comes first. Other kinds of orders get all. */
export const documentsOf = (kind: string): readonly DocumentKey[] =>
  OF_KIND[kind] ?? (Object.keys(DOCUMENTS) as DocumentKey[])
