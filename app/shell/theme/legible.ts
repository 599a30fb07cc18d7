/**
 * Darkens a text colour until its contrast with a background reaches 4.5. Both colours are reduced
 * to channels, translucent ones as if they lay on white, then to a brightness from which the ratio
 * is taken.
 */
type Channels = [red: number, green: number, blue: number]

/** Channels of "#0f4c5c" or "rgba(15, 76, 92, 0.1)", blended with white. */
function channels(colour: string): Channels {
  // Expects six hex digits: a short form such as "#fff" would give NaN channels.
  if (colour.startsWith('#')) {
    return [1, 3, 5].map((start) => parseInt(colour.slice(start, start + 2), 16)) as Channels
  }
  const [red, green, blue, alpha = 1] = colour.match(/[\d.]+/g)!.map(Number)
  return [red, green, blue].map((value) => value * alpha + 255 * (1 - alpha)) as Channels
}

function brightness(colour: Channels): number {
  const [red, green, blue] = colour.map((value) => {
    const share = value / 255
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Contrast ratio, from 1 (equal) to 21 (black on white). */
export function contrast(text: string, ground: string): number {
  const [light, dark] = [text, ground].map((colour) => brightness(channels(colour))).sort((a, b) => b - a)
  return (light + 0.05) / (dark + 0.05)
}

/** Darkens a text colour until it is readable on its background. */
export function legible(text: string, ground: string): string {
  // Every step scales these original channels, so rounding errors do not add up. A colour that
  // already has enough contrast is returned in its own notation, a darkened one as hex.
  const own = channels(text)
  let colour = text
  for (let share = 0.96; contrast(colour, ground) < 4.5 && share > 0; share -= 0.04) {
    colour =
      '#' +
      own
        .map((value) =>
          Math.round(value * share)
            .toString(16)
            .padStart(2, '0'),
        )
        .join('')
  }
  return colour
}
