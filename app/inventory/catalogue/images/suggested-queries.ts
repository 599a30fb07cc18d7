/** Sizes, counts and punctuation don't help an image search. */
const isNoise = (piece: string) =>
  /^\d+(\.\d+)?(mm|cm|m|g|kg|ml|l|ea|p|pcs|호|인치|색|번)?$/i.test(piece) || /^[()[\]/·,]+$/.test(piece)

/** The item's name, then shorter queries cut from it. */
export function suggestedQueries(name: string): string[] {
  const whole = name.trim()
  const pieces = whole.split(/[\s/·,]+/).filter((piece) => piece && !isNoise(piece))
  if (!pieces.length) return []
  const suggestions = [whole]
  if (pieces.length > 2) suggestions.push(`${pieces[0]} ${pieces[1]}`)
  if (pieces.length > 1) suggestions.push(pieces[0])
  return [...new Set(suggestions)]
}
