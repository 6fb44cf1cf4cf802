export const themeStorageKey = 'tovra.theme'
export const defaultTheme = 'lark'

/** Names that older versions stored; they stand for the default theme. */
export const legacyThemes = ['qq', 'qq-classic'] as const

/** The label is translated when it is drawn; the colour is the page's ground, before any style has loaded. */
export const themes = [
  { id: 'dark', label: '深色', themeColor: '#1a1714' },
  { id: 'light', label: '浅色', themeColor: '#f6f3ef' },
  { id: 'lark', label: '云雀', themeColor: '#f2f3f5' },
  { id: 'dingdong', label: '叮咚', themeColor: '#eef1f6' },
  { id: 'whatsapp', label: '森野绿', themeColor: '#ece5dd' },
  { id: 'telegram', label: '晴空蓝', themeColor: '#eef1f5' },
  { id: 'line', label: '青芽绿', themeColor: '#f6f8f6' },
] as const

export type ThemeId = (typeof themes)[number]['id']

export const themeColorOf = (id: string) => themes.find((theme) => theme.id === id)?.themeColor ?? '#1a1714'
