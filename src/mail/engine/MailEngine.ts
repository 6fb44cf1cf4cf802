/*
 * Each mail command enters through `command`, which picks its handler. Draft work is done at once
 * in the drafts store; the rest first looks the account up and then runs on one of two routes,
 * chosen by the kind of account. A run is registered with the shared requests while it lasts,
 * which is how cancelling, progress events and late bodies find it. Sending also takes the draft
 * through begin and end, so that its outcome is recorded. Once the whole engine has ended, new
 * commands are refused.
 */
import type { Clock } from '#platform/clock.ts'
import type { Network } from '#platform/network.ts'
import type { MailDirectEvents } from '#platform/plugins/mailDirect.ts'
import { definedFields } from '#shared/definedFields.ts'
import { Listeners } from '#shared/Listeners.ts'
import { isCount } from '#shared/records.ts'
import { isRelayAway } from '../accounts/errors.ts'
import type { MailAccountDirectory } from '../accounts/MailAccountDirectory.ts'
import type { AccountListing } from './lookup/AccountListing.ts'
import { type AccountLookup, type FoundAccount, isGraphAccount } from './lookup/AccountLookup.ts'
import type { MailBackend, MailCommands } from './MailBackend.ts'
import { MailDirectError, mailCodeOf, staleError, toMailDirectError } from './MailDirectError.ts'
import type { MailDrafts } from './MailDrafts.ts'
import type { MailRequests } from './MailRequests.ts'
import type { MailRoute, RemoteMethod } from './MailRoute.ts'
import type { MailMessage, MailMessageRef, MailSendResult, MailSyncProgress } from './mailRecords.ts'
import type { ManualServers } from './manual/ManualServers.ts'
import { readMessage } from './readPluginAnswers.ts'

interface EngineParts {
  clock: Clock
  network: Pick<Network, 'isDown'>
  /** Fails outside the app, where no mail server can be reached. */
  requireApp(): void
  /**
   * Called anew for each OAuth step, so the engine keeps no directory of its own.
   */
  directory(): MailAccountDirectory
  requests: MailRequests
  drafts: MailDrafts
  listing: AccountListing
  lookup: AccountLookup
  plugin: MailRoute
  graph: MailRoute
  manual: ManualServers
}

/**
 * Made once per command and handed down unchanged, so all its steps share one idea of being
 * current.
 */
interface Asking {
  timeoutMs: number
  isCurrent(): boolean
}

/**
 * A command added to `MailCommands` won't compile until it has a handler here with matching params
 * and answer.
 */
type Handlers = {
  [Method in keyof MailCommands]: (
    params: MailCommands[Method][0],
    asking: Asking,
  ) => Promise<MailCommands[Method][1]>
}

/** Chinese keyboards put marks of their own between addresses. */
const plainCommas = (addresses: string) => addresses.replace(/[，；、]/g, ',')

/** After these a mail has surely not left. */
const refusals = ['INVALID_INPUT', 'MAIL_DIRECT_BUSY', 'DRAFT_NOT_FOUND']

/** Leads each command to the drafts, to the phone's own connections or to Microsoft's service. */
export class MailEngine implements MailBackend {
  readonly #progress = new Listeners<[MailSyncProgress]>()
  readonly #bodies = new Listeners<[accountId: string, message: MailMessage]>()
  #holders = 0

  constructor(private readonly parts: EngineParts) {}

  onSyncProgress = this.#progress.add
  onMessageReady = this.#bodies.add

  /**
   * `this.parts` is read only when a handler runs, not while the fields are being set up.
   */
  readonly #handlers: Handlers = {
    'mail.accounts': (_, { isCurrent }) => this.parts.listing.read(isCurrent),
    'mail.drafts': async ({ accountId }) => ({ drafts: this.parts.drafts.rows(accountId) }),
    'mail.draftSave': async ({ accountId, draft }) => this.parts.drafts.save(accountId, draft),
    'mail.draftDelete': async ({ accountId, draftId }) => this.parts.drafts.remove(accountId, draftId),
    'mail.grant': async ({ accountId, draftId }) => ({ token: this.parts.drafts.grant(accountId, draftId) }),
    'mail.send': (params, asking) => this.#send(params, asking),
    'mail.mailboxes': ({ accountId }, asking) => this.#ask('mail.mailboxes', accountId, {}, asking),
    'mail.outbox': ({ accountId }, asking) => this.#ask('mail.outbox', accountId, {}, asking),
    'mail.messages': ({ accountId, mailbox, limit, cursor }, asking) =>
      this.#ask(
        'mail.messages',
        accountId,
        definedFields({ mailbox, limit, cursor: cursor || undefined }),
        asking,
      ),
    'mail.sync': ({ accountId, mailboxes, older }, asking) =>
      this.#ask('mail.sync', accountId, definedFields({ mailboxes, older: older || undefined }), asking),
    'mail.message': ({ accountId, mailbox, uidValidity, uid }, asking) =>
      this.#read(accountId, { mailbox, uidValidity, uid }, asking),
    'mail.attachment': ({ accountId, mailbox, uidValidity, uid, index }, asking) =>
      this.#ask('mail.attachment', accountId, { mailbox, uidValidity, uid, index }, asking),
    'mail.sentRetry': ({ accountId, outboxId }, asking) =>
      this.#ask('mail.sentRetry', accountId, { outboxId }, asking),
  }

  command = async <Method extends keyof MailCommands>(
    method: Method,
    params: MailCommands[Method][0],
    timeoutMs = 20_000,
  ): Promise<MailCommands[Method][1]> => {
    this.#requireUse()
    // `since` must be taken here, before the first wait: a cancel during the lookup then already
    // makes this command outdated.
    return this.#handlers[method](params, { timeoutMs, isCurrent: this.parts.requests.since(method) })
  }

  #requireUse() {
    this.parts.requireApp()
    if (this.parts.requests.isOver) throw staleError('Mail backend was released')
  }

  async #ask<Method extends RemoteMethod>(
    method: Method,
    accountId: string,
    params: object,
    asking: Asking,
  ): Promise<MailCommands[Method][1]> {
    // What the phone has anyway needs no secret, unless it is read at Microsoft's service.
    const isKept = method === 'mail.mailboxes' || method === 'mail.messages' || method === 'mail.outbox'
    const found = await this.parts.lookup.find(accountId, !isKept)
    const answer = await this.#run(method, found, params, asking)
    // A cancel may come while the route is working, and the route may answer all the same. For
    // attachments a cancel changes nothing; only the end of the engine does.
    if (!asking.isCurrent()) throw staleError('Mail account changed; stale response discarded')
    return answer
  }

  /** The phone may have a mail that was read before, while nobody can tell what opens its mailbox. */
  async #read(accountId: string, place: MailMessageRef, asking: Asking) {
    // The `await` matters: without it a rejection would pass by the catch below.
    try {
      return await this.#ask('mail.message', accountId, place, asking)
    } catch (error) {
      if (!isRelayAway(error)) throw error
      const found = await this.parts.lookup.find(accountId, false).catch(() => undefined)
      if (!found || isGraphAccount(found)) throw error
      // The second try has a full `timeoutMs` of its own. If it fails too, the caller gets the
      // first error, which tells why the mailbox couldn't be opened.
      return this.#run('mail.message', found, place, asking).catch(() => {
        throw error
      })
    }
  }

  async #run<Method extends RemoteMethod>(
    method: Method,
    found: FoundAccount,
    params: object,
    { timeoutMs, isCurrent }: Asking,
  ): Promise<MailCommands[Method][1]> {
    // The lookup before this may have taken a while; nothing is started for a request given up
    // meanwhile.
    if (!isCurrent()) throw staleError('Mail account changed; stale request discarded')
    const { clock, graph, plugin, requests } = this.parts
    const route = isGraphAccount(found) ? graph : plugin
    const requestId = crypto.randomUUID()
    const cancel = () => route.cancel(requestId)
    // Registered before the route starts, so that events which come during the call are recognised
    // and a cancel reaches it.
    const end = requests.begin(requestId, { accountId: found.account.id, method, isCurrent, cancel })
    // A placeholder only: the promise below runs its function at once and puts the real disarm
    // here before the race begins.
    let disarm = () => {}
    const timeOut = new Promise<never>((_, reject) => {
      // Zero or a negative time becomes 1 ms.
      disarm = clock.after(Math.max(1, timeoutMs), () => {
        // The race ends with the rejection even if the route never settles after its cancel.
        cancel()
        reject(new MailDirectError('MAIL_DIRECT_TIMEOUT', 'Native mail operation timed out'))
      })
    })
    try {
      return await Promise.race([route.execute({ requestId, method, found, params, isCurrent }), timeOut])
    } catch (error) {
      throw toMailDirectError(error)
    } finally {
      // Otherwise the timer would later cancel a request that is long finished.
      disarm()
      end()
    }
  }

  async #send(
    { accountId, draftId, directToken }: MailCommands['mail.send'][0],
    asking: Asking,
  ): Promise<MailSendResult> {
    const { drafts, lookup, network } = this.parts
    // Once a sending has begun, nobody could tell that it hasn't left.
    if (network.isDown()) return { outcome: 'failed' }
    // Stays outside the try: if `begin` refuses because the draft is already being sent, the
    // finally below would mark that other sending as failed and free the draft for a second one.
    const { id, to, cc, subject, body } = drafts.begin(accountId, draftId, directToken)
    // Only the outgoing copy is changed: "ann；bob" leaves as "ann,bob", while the kept draft stays
    // as written.
    const draft = { id, to: plainCommas(to), cc: plainCommas(cc), subject, body }
    // Holds as long as the route hasn't been asked; an error up to then leaves the draft free to
    // be sent again.
    let outcome: MailSendResult['outcome'] = 'failed'
    try {
      const found = await lookup.find(accountId, true)
      if (!asking.isCurrent()) throw staleError()
      // Set before the call, because from here on an error no longer proves that the mail stayed.
      outcome = 'unknown'
      // Its answer counts even if the screen has gone on: the mail has left or not.
      const result = await this.#run('mail.send', found, { outboxId: crypto.randomUUID(), draft }, asking)
      outcome = result.outcome
      return result
    } catch (error) {
      if (outcome === 'failed' && isRelayAway(error)) return { outcome }
      if (outcome === 'failed') throw error
      // A timeout isn't among these codes: it gives the answer `unknown`, and the next `grant` for
      // this draft throws.
      if (refusals.includes(mailCodeOf(error) ?? '')) {
        outcome = 'failed'
        throw error
      }
      return { outcome, message: 'SMTP outcome is unknown; check Sent before composing a new message' }
    } finally {
      // Runs on every way out. A draft left as `underway` could be neither sent nor deleted.
      drafts.end(accountId, draftId, outcome)
    }
  }

  /** How far a sync has come, on whichever way. */
  readonly emitProgress = (event: MailDirectEvents['syncProgress']) => {
    const { requestId, accountId, mailbox, loaded, total, available } = event
    // Loaded 20, total 50, available 300 passes; loaded 60 of total 50 is dropped.
    const isSound = [loaded, total, available].every(isCount) && loaded <= total && total <= available
    if (
      isSound &&
      typeof mailbox === 'string' &&
      this.parts.requests.isAwaited('mail.sync', requestId, accountId)
    )
      this.#progress.tell({ requestId, accountId, mailbox, loaded, total, available })
  }

  readonly heardBody = ({ requestId, accountId, message }: MailDirectEvents['messageReady']) => {
    const body = readMessage(message)
    if (body && this.parts.requests.isAwaited('mail.message', requestId, accountId))
      this.#bodies.tell(accountId, body)
  }

  cancel = (accountId?: string) => this.parts.requests.cancel(accountId)

  hold = () => {
    this.#holders++
    return () => {
      // With two holders the first to let go brings the count to 1, the second to 0, which ends
      // the engine for good. Each holder must call its answer once only, as calls are merely
      // counted.
      if (--this.#holders === 0 && !this.isOver) this.release()
    }
  }

  get isOver() {
    return this.parts.requests.isOver
  }

  /**
   * Doesn't wait; use `end` where the routes must have finished first.
   */
  release = (accountId?: string, clear = false) => void this.end(accountId, clear)

  /** Settles when nothing of it is at work any more. */
  end = async (accountId?: string, clear = false) => {
    const { drafts, requests } = this.parts
    requests.cancel(accountId)
    // Comes after `cancel`, which spares attachments; this stops them too. Drafts are forgotten
    // only when an account is named.
    if (accountId === undefined) requests.end()
    else drafts.forget(accountId)
    await this.#release(accountId, clear)
  }

  /** A mailbox is gone, and all that the phone has of its mail goes with it. Others go on. */
  forget = async (accountId: string) => {
    this.parts.drafts.forget(accountId)
    // No `requests.cancel` here: it would outdate the answers of all accounts, not just this
    // one's.
    await this.#release(accountId, true)
  }

  #release(accountId: string | undefined, clear: boolean) {
    const { graph, plugin } = this.parts
    // Both routes are told, without a lookup of which one served the account, and a rejection from
    // one doesn't keep the other from being waited for.
    return Promise.allSettled([graph, plugin].map((route) => route.release(accountId, clear)))
  }

  oauthStart: MailBackend['oauthStart'] = async (provider, accountId) => {
    // Inside an async function, so a refusal reaches the caller as a rejected promise.
    this.#requireUse()
    return this.parts.directory().oauthStart(provider, accountId)
  }

  oauthComplete: MailBackend['oauthComplete'] = async (sessionId) => {
    this.#requireUse()
    return this.parts.directory().completeOAuth(sessionId)
  }

  oauthRevoke: MailBackend['oauthRevoke'] = async (accountId) => {
    this.#requireUse()
    return this.parts.directory().revokeOAuth(accountId)
  }

  configureManual: MailBackend['configureManual'] = async (request, expectedVersion) => {
    this.#requireUse()
    return this.parts.manual.configure(request, expectedVersion)
  }

  restoreDiscovery: MailBackend['restoreDiscovery'] = async (id, expectedVersion) => {
    this.#requireUse()
    return this.parts.manual.restoreDiscovery(id, expectedVersion)
  }
}
