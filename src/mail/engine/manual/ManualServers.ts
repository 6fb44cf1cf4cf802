/*
 * Lets the user enter mail servers in the phone's form and takes care of where they end up. For an
 * account that other devices share, the form returns them sealed with a one-time key; they are
 * opened here and written to the relay under the version they build on. If the relay is away, the
 * sealed edit waits in the outbox, and a later change starts from it. Going back to automatic
 * discovery clears the relay's copy first and then the phone's own.
 */
import type { MailDirectPlugin } from '#platform/plugins/mailDirect.ts'
import { definedFields } from '#shared/definedFields.ts'
import { sameJson } from '#shared/sameJson.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { isRelayAway } from '../../accounts/errors.ts'
import type { MailAccountDirectory, MailAccountView } from '../../accounts/MailAccountDirectory.ts'
import type { ManualMailServers } from '../../records/manualProfile.ts'
import type { HandOffs } from '../HandOffs.ts'
import type { DeviceAccounts } from '../lookup/DeviceAccounts.ts'
import { isSameMailbox } from '../lookup/mailboxAccounts.ts'
import type { SharedServers } from '../lookup/SharedServers.ts'
import type { ManualServersAnswer, ManualServersRequest } from '../MailBackend.ts'
import { MailDirectError, staleError } from '../MailDirectError.ts'
import type { FormLook } from './formLook.ts'
import { type ManualOutbox, type ManualOutboxEdit, openOutboxEdit } from './manualOutbox.ts'

type Directory = Pick<
  MailAccountDirectory,
  'list' | 'authInfo' | 'edit' | 'readManualProfileSnapshot' | 'writeManualProfile'
>

interface ManualParts {
  plugin(): Pick<MailDirectPlugin, 'configureManual' | 'restoreDiscovery'>
  directory(): Directory
  device: DeviceAccounts
  servers: SharedServers
  handOffs: HandOffs
  outbox: ManualOutbox
  scope(): string
  /** The user has signed out or the back end was given up. */
  isOver(): boolean
  /** How the phone's own form looks and speaks. */
  look(): FormLook
}

const conflict = () => new MailDirectError('mail_account_conflict', '手动邮箱设置已更新，请重新打开后再保存')

/** Servers that the user enters in the phone's own form. */
export class ManualServers {
  constructor(private readonly parts: ManualParts) {}

  async configure(request: ManualServersRequest, expectedVersion?: number): Promise<ManualServersAnswer> {
    const { device, directory } = this.parts
    if (!device.isSupported) throw new Error('本机暂不支持手动服务器设置')
    const { id } = request
    // An account with an id counts as shared unless this phone knows it as local only.
    const isShared = id !== undefined && !device.get(id)?.localOnly
    // The inner async function turns a throw of `directory()` itself into a rejection, so that the
    // catch sees it too. For a new or local account a failed list counts as empty, so the form
    // still opens without a network.
    const listed = await (async () => directory().list())().catch((error: unknown) => {
      if (isShared) throw error
      return []
    })
    if (isShared) {
      const account = listed.find((one) => one.id === id)
      if (!account || !isSameMailbox(account, request)) throw new Error('邮箱账号已更改')
      return this.#configureShared(account, request, expectedVersion)
    }
    if (id === undefined && listed.some((account) => isSameMailbox(account, request)))
      throw new Error('邮箱账号已存在，请编辑原账号')
    const answer = await this.#openForm(request)
    return answer.id ? { id: answer.id } : { cancelled: true }
  }

  async #configureShared(
    account: MailAccountView,
    request: ManualServersRequest,
    expectedVersion: number | undefined,
  ): Promise<ManualServersAnswer> {
    const { directory, isOver, scope } = this.parts
    const { id } = account
    const { version, profile } = await directory().readManualProfileSnapshot(id)
    if (expectedVersion !== undefined && expectedVersion !== version) throw conflict()
    const waiting = await this.#waitingEdit(account)
    // A waiting edit fills the form only if it builds on the relay's present version. With an edit
    // of version 0 and a relay at version 1, the form gets the relay's servers. An edit that can't
    // be opened is passed over in the same way.
    const unsynced = waiting?.version === version ? await openOutboxEdit(waiting).catch(() => null) : null
    const former = unsynced ?? profile
    if (!former && (await directory().authInfo(id)).authMethod !== 'password')
      throw new Error('请使用密码账号配置手动服务器')
    const exportKey = crypto.getRandomValues(new Uint8Array(32))
    try {
      const handed = { exportKey: bytesToBase64(exportKey), useLegacy: version === 0, profile: former }
      const answer = await this.#openForm(request, handed)
      if (answer.cancelled) return { cancelled: true }
      // The form may stay open for long, so the session is checked again, and the answer must be
      // for the same account and carry sealed servers.
      if (isOver() || answer.id !== id || !answer.sealed) throw staleError('邮箱设置未同步，请重新打开设置')
      // The key is imported as not extractable and for decryption only, so it can lie in the
      // outbox beside the sealed text without its bytes being readable.
      const edit: ManualOutboxEdit = {
        ...{ scope: scope(), id, email: account.email, version, sealed: answer.sealed },
        key: await crypto.subtle.importKey('raw', exportKey, 'AES-GCM', false, ['decrypt']),
        ...changesOf(account, request),
      }
      // Opening the edit before saving makes sure that nothing unreadable gets to the relay or
      // into the outbox.
      const entered = await openOutboxEdit(edit)
      if (isOver()) throw staleError()
      return await this.#save(edit, entered, waiting)
    } finally {
      exportKey.fill(0)
    }
  }

  async #save(
    edit: ManualOutboxEdit,
    entered: ManualMailServers,
    waiting: ManualOutboxEdit | undefined,
  ): Promise<ManualServersAnswer> {
    const { directory, outbox, isOver, servers } = this.parts
    const { id, metadata } = edit
    try {
      await directory().writeManualProfile(id, entered, edit.version)
      servers.forget()
      if (metadata && !isOver()) await directory().edit(id, metadata)
    } catch (error) {
      // Conflicts and other refusals go to the caller; only an absent relay makes the edit wait.
      // That includes a relay lost between the two writes: the replay then meets a conflict, finds
      // its own servers there and goes on to the label and icon.
      if (!isRelayAway(error) || isOver()) throw error
      // The swap replaces just the edit seen before the form opened, or expects none if there was
      // none. A newer one from another window makes it throw.
      await outbox.swap(edit.scope, id, waiting?.sealed, edit)
      return { id, pending: true }
    }
    // The older waiting edit is now outdated, and left in place it would be replayed against a
    // newer version.
    if (waiting) await outbox.swap(edit.scope, id, waiting.sealed)
    return { id }
  }

  #waitingEdit = async ({ id, email }: MailAccountView) =>
    (await this.parts.outbox.read(this.parts.scope())).find((edit) => edit.id === id && edit.email === email)

  /** The phone keeps what is entered, unless it is asked to hand it back. */
  #openForm({ id, email, label, icon }: ManualServersRequest, handed?: object) {
    const { handOffs, isOver, look, plugin, scope } = this.parts
    const receiver = { scope: scope(), accountId: id ?? '', isCurrent: () => !isOver() }
    return handOffs.withProfileHandoff(handed, receiver, (importTicket) =>
      plugin().configureManual({
        ...definedFields({ id, icon, importTicket }),
        ...{ email, label, scope: receiver.scope },
        ...look(),
      }),
    )
  }

  /**
   * With a version, the relay's servers are cleared, and the phone's own too if it has any.
   * Without one, only the phone's own are given up, so the account must be known here.
   */
  async restoreDiscovery(id: string, expectedVersion?: number): Promise<void> {
    const { device, directory, isOver, outbox, plugin, scope, servers } = this.parts
    const none = () => new Error('此邮箱没有自动发现凭据')
    const own = device.get(id)
    if (!device.isSupported || own?.localOnly) throw none()
    if (expectedVersion !== undefined) {
      const info = await directory().authInfo(id)
      if (info.authMethod === 'password' && info.canRestoreAutomatic === false) throw none()
      const waiting = (await outbox.read(scope())).find((edit) => edit.id === id)
      if (isOver()) throw staleError()
      // The waiting edit is removed only after this write. A version conflict throws here and
      // leaves the edit in the outbox.
      await directory().writeManualProfile(id, null, expectedVersion)
      servers.forget()
      if (waiting) await outbox.swap(scope(), id, waiting.sealed)
      if (!own) return
    }
    if (!own) throw none()
    await plugin().restoreDiscovery({ scope: scope(), id })
  }
}

/** What the form changes of the account itself. */
function changesOf(account: MailAccountView, { label, icon }: ManualServersRequest) {
  // A missing label equals an empty one, so '' against no label is no change, while '' against
  // "Work" clears it. A request without an icon leaves the present icon alone.
  const metadata = {
    ...((label || '') !== (account.label ?? '') && { label }),
    ...(!sameJson(icon, account.icon) && icon && { icon }),
  }
  return Object.keys(metadata).length ? { metadata } : {}
}
