/** The number that a cell means: "1,000", "3개" and "1,000원" are numbers, too; NaN for anything else. */
export const amountIn = (text: string): number => Number(text.replace(/,|[원개]$/g, '') || NaN)
