export type Rgb = [red: number, green: number, blue: number]

/** Reads #rgb, #rrggbb, rgb(…) and rgba(…); any other text gives nothing. */
export function parseCssColor(text: string): Rgb | undefined {
  const trimmed = text.trim()
  const hex = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(trimmed)?.[1]
  if (hex) {
    const digits = hex.length === 3 ? [...hex].map((digit) => digit + digit) : (hex.match(/../g) ?? [])
    return digits.map((pair) => Number.parseInt(pair, 16)) as Rgb
  }
  const parts = /^rgba?\(\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)/i.exec(trimmed)?.slice(1).map(Number)
  if (!parts || parts.some(Number.isNaN)) return undefined
  return parts.map((part) => Math.min(255, Math.round(part))) as Rgb
}

/** Relative luminance, from 0 for black to 1 for white. */
export function luminance([red, green, blue]: Rgb) {
  const linear = (channel: number) => {
    const a = channel / 255
    return a <= 0.03928 ? a / 12.92 : ((a + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
}

/** Whether dark icons can be read on the colour; an unreadable one counts as dark. */
export function isLightColor(text: string) {
  const rgb = parseCssColor(text)
  return rgb !== undefined && luminance(rgb) > 0.45
}
