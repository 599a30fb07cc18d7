/** "수액 외 2개" */
export function productSummary(products: string): string {
  const [first, ...others] = products.split(',').flatMap((name) => name.trim() || [])
  return others.length ? `${first} 외 ${others.length}개` : (first ?? '-')
}
