import { currentLocale } from '#i18n/locale.ts'
import type { NativeAppearance, NativeLocationOptions } from '#platform/plugins/geolocation.ts'

const hexByte = (value: number) => Math.round(value).toString(16).padStart(2, '0')

/** A share of the whole: "50%", or a number out of `whole`. */
function share(part: string, whole: number) {
  const [, digits, percent] = /^(\d+(?:\.\d+)?|\.\d+)(%?)$/.exec(part) ?? []
  const value = Number(digits) / (percent ? 100 : whole)
  return value >= 0 && value <= 1 ? value : undefined
}

/** A colour of the theme as Android writes it: "#", then alpha, red, green and blue. */
export function toNativeColor(text: string): string | undefined {
  const trimmed = text.trim().toLowerCase()
  const hex = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/.exec(trimmed)?.[1]
  if (hex) {
    const digits = hex.length < 6 ? [...hex].map((digit) => digit + digit).join('') : hex
    return `#${digits.slice(6) || 'ff'}${digits.slice(0, 6)}`
  }
  const parts =
    /^rgba?\(([^()]*)\)$/
      .exec(trimmed)?.[1]
      ?.split(/[\s,/]+/)
      .filter(Boolean) ?? []
  if (parts.length !== 3 && parts.length !== 4) return undefined
  const [red, green, blue] = parts.slice(0, 3).map((part) => share(part, 255))
  const alpha = parts[3] === undefined ? 1 : share(parts[3], 1)
  if (red === undefined || green === undefined || blue === undefined || alpha === undefined) return undefined
  return `#${[alpha, red, green, blue].map((value) => hexByte(value * 255)).join('')}`
}

const tokens = {
  surface: '--surface',
  text: '--text',
  muted: '--text-dim',
  accent: '--accent',
  onAccent: '--on-accent',
  accentSoft: '--accent-soft',
  border: '--border',
} as const

/** The look of the app for what a plug-in shows by itself; nothing when a part of it can't be said. */
export function nativeAppearance(): NativeAppearance | undefined {
  const style = getComputedStyle(document.documentElement)
  const colors = Object.entries(tokens).map(([name, token]) => [
    name,
    toNativeColor(style.getPropertyValue(token)),
  ])
  const radius = Number(/^(\d+(?:\.\d+)?)(?:px)?$/.exec(style.getPropertyValue('--radius').trim())?.[1])
  if (colors.some(([, color]) => !color) || !(radius <= 32)) return undefined
  return { ...Object.fromEntries(colors), radius }
}

export function nativeLocationOptions(): NativeLocationOptions {
  const appearance = nativeAppearance()
  return { locale: currentLocale(), ...(appearance && { appearance }) }
}
