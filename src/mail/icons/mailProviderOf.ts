import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { type MailAccountIcon, mailIconProviderIds } from '../records/accountIcon.ts'
import { type MailProviderId, mailProviderAliases, mailProviderDomains } from './providers.ts'

/** What an account says of its provider. */
interface ProviderClues {
  providerHint?: string
  email: string
}

/** Whose mailbox it is, by what the account says of it or by its address. */
export function mailProviderOf(
  hint: string | undefined,
  address: string | undefined,
): MailProviderId | undefined {
  for (const word of hint?.toLowerCase().match(/[a-z\d]+/g) ?? []) {
    const named = mailIconProviderIds.find((id) => mailProviderAliases[id].includes(word))
    if (named) return named
  }
  const email = address?.trim().toLowerCase() ?? ''
  const at = email.lastIndexOf('@')
  const domain = at > 0 ? withoutEnding(email.slice(at + 1), '.') : ''
  const isOf = (known: string) => domain === known || domain.endsWith(`.${known}`)
  return mailIconProviderIds.find((id) => mailProviderDomains[id].some(isOf))
}

const wordsOf = ({ providerHint = '', email }: ProviderClues) =>
  `${providerHint} ${email.split('@')[1] ?? ''}`.toLowerCase()

/** The provider with which the user can sign in in the browser. */
export function mailOAuthProviderOf(account: ProviderClues): 'gmail' | 'outlook' | undefined {
  const words = wordsOf(account)
  if (/(?:^|[^a-z])(?:gmail|google|googlemail)(?![a-z])/.test(words)) return 'gmail'
  return /outlook|hotmail|live\.com|msn\.com/.test(words) ? 'outlook' : undefined
}

const named = ['163', 'qq', '126', '189', '139', 'sina', 'aliyun', 'icloud', 'yahoo'] as const

/** What an account shows whose own picture was taken away. */
export function defaultMailIconFor(account: ProviderClues): MailAccountIcon {
  const words = wordsOf(account)
  const id = mailOAuthProviderOf(account) ?? named.find((name) => words.includes(name)) ?? 'custom'
  return { kind: 'provider', id }
}
