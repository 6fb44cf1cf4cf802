import { isRelayAway } from '../../accounts/errors.ts'
import type {
  MailAccountDirectory,
  MailAccountView,
  MailOAuthProvider,
} from '../../accounts/MailAccountDirectory.ts'
import { isManualProfileOnlyId, type ManualMailServers } from '../../records/manualProfile.ts'
import { MailDirectError } from '../MailDirectError.ts'
import type { DeviceAccounts } from './DeviceAccounts.ts'
import type { DirectoryCopy } from './DirectoryCopy.ts'
import { type DeviceAccount, isSameMailbox } from './mailboxAccounts.ts'
import type { SharedServers } from './SharedServers.ts'

export interface FoundAccount {
  /** What the phone's mail plug-in is told. */
  account: MailAccountView & {
    localOnly?: boolean
    /** Its servers don't follow from its address. */
    deviceProfile?: true
    authMethod?: 'password' | 'oauth2'
    oauthProvider?: MailOAuthProvider
  }
  /** What opens the mailbox. It is handed over, never told. */
  secret?: { credential: string } | ManualMailServers
}

export const isGraphAccount = ({ account }: FoundAccount) => account.oauthProvider === 'outlook'

const onThisPhone = (row: DeviceAccount): FoundAccount => ({
  account: { ...row, deviceProfile: true, authMethod: 'password' },
})

const noCredential = (message: string) => new MailDirectError('CREDENTIAL_UNAVAILABLE', message)

type Directory = Pick<MailAccountDirectory, 'list' | 'authInfo' | 'credentialEntry'>

/** Where an account's mail is, and what opens it. */
export class AccountLookup {
  /** The relay couldn't tell the list, so last time's is in use. */
  isOffline = false

  constructor(
    private readonly directory: () => Directory,
    private readonly device: DeviceAccounts,
    private readonly servers: SharedServers,
    private readonly copy: DirectoryCopy,
  ) {}

  async find(id: string, needsSecret: boolean): Promise<FoundAccount> {
    if (!id) throw new MailDirectError('INVALID_INPUT', 'Missing mail account')
    const row = this.device.get(id)
    if (row?.localOnly) return onThisPhone(row)
    const copied = needsSecret ? undefined : this.#copied(id)
    if (copied && this.isOffline) return copied
    try {
      const found = await this.#findShared(id, row, needsSecret)
      if (!this.isOffline) this.copy.keepRoute(id, isGraphAccount(found))
      return found
    } catch (error) {
      if (copied && isRelayAway(error)) return copied
      throw error
    }
  }

  /** Enough for mail that the phone has. */
  #copied(id: string): FoundAccount | undefined {
    const account = this.copy.accounts.find((one) => one.id === id)
    if (!account || !this.copy.isGraph(id)) return account && { account }
    return { account: { ...account, authMethod: 'oauth2', oauthProvider: 'outlook' } }
  }

  async #findShared(id: string, row: DeviceAccount | undefined, needsSecret: boolean): Promise<FoundAccount> {
    const directory = this.directory()
    const account = (await directory.list()).find((one) => one.id === id)
    if (!account) throw new MailDirectError('ACCOUNT_NOT_FOUND', 'Mail account was not found')
    const { version, profile } = await (needsSecret ? this.servers.read(id) : this.servers.lastKnown(id))
    if (profile && needsSecret)
      return { account: { ...account, deviceProfile: true, authMethod: 'password' }, secret: profile }
    if (profile) return { account: { ...account, authMethod: 'password' } }
    const info = await directory.authInfo(id)
    if (row && version === 0 && isSameMailbox(row, account) && info.authMethod === 'password')
      return onThisPhone(row)
    const { authMethod } = info
    const provider = authMethod === 'oauth2' && { oauthProvider: info.provider, providerHint: info.provider }
    return {
      account: { ...account, authMethod, ...provider },
      ...(needsSecret && { secret: await this.#credentialOf(id) }),
    }
  }

  async #credentialOf(id: string) {
    const entry = await this.directory().credentialEntry(id)
    if (isManualProfileOnlyId(entry.secret)) throw noCredential('邮箱手动设置暂不可用')
    const credential = entry.authMethod === 'oauth2' ? entry.accessToken : entry.secret
    if (!credential) throw noCredential('Mail credential is unavailable')
    return { credential }
  }
}
