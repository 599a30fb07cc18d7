const CODE = /^([가-힣]+)-?(\d+)$/
const { compare } = new Intl.Collator('ko-KR')

/** "가-1" → "가", 1. Any other text is a row of its own. */
function keyOf(code: string): [row: string, number: number] {
  const [, row, number] = CODE.exec(code) ?? [code, code, 0]
  return [String(row), Number(number)]
}

/** Sorts 가-2 before 가-10 before 나-1. */
export function compareStockLocations(one: string, other: string): number {
  const [row, number] = keyOf(one)
  const [otherRow, otherNumber] = keyOf(other)
  return compare(row, otherRow) || number - otherNumber
}

/** Default locations, 가-1 to 하-6. */
export const defaultLocations = (): string[] =>
  [...'가나다라마바사아자차카타파하'].flatMap((row) => [1, 2, 3, 4, 5, 6].map((number) => `${row}-${number}`))
