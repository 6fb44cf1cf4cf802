/** Providers that are a tap away in a new account. */
export const quickProviders = ['gmail', '163', 'qq', '126', 'icloud', 'yahoo', 'custom'] as const

/** What an account may say of its provider, with the names that need no translation but the last two. */
export const providerChoices = [
  { value: '163', label: '163' },
  { value: 'qq', label: 'QQ / Foxmail' },
  { value: '126', label: '126' },
  { value: 'gmail', label: 'Gmail' },
  { value: 'outlook', label: 'Outlook / Hotmail' },
  { value: 'icloud', label: 'iCloud' },
  { value: 'yahoo', label: 'Yahoo' },
  { value: 'custom', label: '自定义邮箱' },
  { value: 'auto', label: '按邮箱域名自动识别' },
] as const
