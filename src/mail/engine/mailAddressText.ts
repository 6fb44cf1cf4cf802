import type { MailAddress } from './mailRecords.ts'

/** "Ann <ann@…>", or the address alone. */
export const mailAddressText = ({ name, address }: MailAddress) => (name ? `${name} <${address}>` : address)
