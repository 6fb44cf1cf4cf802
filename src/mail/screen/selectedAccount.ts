import { keyValue } from '#platform/keyValue.ts'

/** Where the mailbox is kept that somebody has looked at last. */
export const mailSelectedAccountKey = (account: string) =>
  `tovra.mail.selected.${encodeURIComponent(account)}`

export const forgetSelectedMailAccount = ({ account }: { account: string }) =>
  keyValue.remove(mailSelectedAccountKey(account))
