import { firstCodePoints } from '#shared/text/codePoints.ts'
import { withoutInvisible } from '#shared/text/invisible.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import type { MailAddress } from './mailRecords.ts'

const longestName = 200

/** What somebody calls themselves; nothing for a name that could be taken for another address. */
export function mailPersonName({ name, address }: MailAddress): string {
  const shown = firstCodePoints(withoutInvisible(oneLine(name)).trim(), longestName)
  const isOther = shown.normalize('NFKC').includes('@') && shown !== address
  return isOther ? '' : shown
}

/** "Ann <ann@…>", or the address alone. */
export function mailAddressText(person: MailAddress) {
  const name = mailPersonName(person)
  return name ? `${name} <${person.address}>` : person.address
}
