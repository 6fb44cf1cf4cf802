import { systemClock } from '#platform/clock.ts'
import type { AccountAccess } from '#relay/link.ts'
import { accountCipher } from './AccountSecrets.ts'
import { AccountWrites } from './AccountWrites.ts'
import { MailAccountDirectory } from './MailAccountDirectory.ts'
import { MailAccountRecords } from './MailAccountRecords.ts'
import { MailAccountSyncClient } from './MailAccountSyncClient.ts'
import { MailOAuthClient } from './MailOAuthClient.ts'
import { OAuthSignIns } from './OAuthSignIns.ts'
import type { Line } from './relayRequest.ts'
import type { RenewedSignIns } from './renewedSignIns.ts'

export function createMailAccountDirectory(
  access: AccountAccess,
  line: Line = { fetch: (input, init) => fetch(input, init), clock: systemClock },
  kept?: RenewedSignIns,
) {
  const client = new MailAccountSyncClient(access.httpAuth, line)
  const oauth = new MailOAuthClient(access.httpAuth, line)
  const cipher = accountCipher(access)
  const records = new MailAccountRecords((after) => client.list(after))
  const writes = new AccountWrites((id, mutation) => client.put(id, mutation), records, line.clock)
  const signIns = new OAuthSignIns(oauth, records, writes, cipher, line.clock, kept)
  return new MailAccountDirectory({ client, oauth, records, writes, signIns, cipher })
}

const directories = new WeakMap<AccountAccess, MailAccountDirectory>()

/** The mail accounts of whoever is signed in: one object as long as they are, none for nobody. */
export function mailDirectoryOf({ mailAccess }: { mailAccess: AccountAccess | undefined }) {
  if (!mailAccess) return undefined
  const directory = directories.get(mailAccess) ?? createMailAccountDirectory(mailAccess)
  directories.set(mailAccess, directory)
  return directory
}
