/** A QR code as a data URL. */
export async function qrCodeOf(
  text: string,
  { level = 'M', width }: { level?: 'L' | 'M'; width?: number } = {},
): Promise<string> {
  const { default: library } = await import('qrcode')
  return library.toDataURL(text, {
    errorCorrectionLevel: level,
    width,
    margin: 1,
    color: { dark: '#000000', light: '#ffffff' },
  })
}
