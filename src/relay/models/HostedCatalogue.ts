import type { Clock } from '#platform/clock.ts'
import { parseAccountIdentity, parseAccountSecurity } from '#shared/account/identity.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { filterExtraCallVoices } from '#shared/calls/callVoices.ts'
import { allowedVideoVoices } from '#shared/calls/standardVoices.ts'
import type { HostedModel } from '#shared/models/hostedModels.ts'
import { parseProviderModels, type WithheldModels } from '#shared/models/withheldModels.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { RelayLinkError } from '../errors.ts'
import { timedRequest } from '../http/timedRequest.ts'
import type { ControllerLink } from '../link.ts'
import { offeringsOf, readHostedModels, readHostView, withOfferings } from './hostedModels.ts'

type CatalogueLink = Pick<
  ControllerLink,
  | 'accountName'
  | 'authMethods'
  | 'balance'
  | 'isBalanceKnown'
  | 'changed'
  | 'hintHeaders'
  | 'hosts'
  | 'httpAuth'
  | 'identity'
  | 'username'
>

/** What goes with the catalogue and is kept elsewhere. */
interface CatalogueFollowers {
  /** The catalogue was emptied. */
  cleared(): void
  /** The account's models were read anew. */
  renewed(): void
}

const fetchSpacingMs = 20_000
const fetchTimeoutMs = 20_000
/** After a failure: the first wait, which doubles each time, and the longest. */
const retryMs = 2500
const longestRetryMs = 60_000

/** The models that the account may use for its credits, what goes with them, and the account's own state. */
export class HostedCatalogue {
  /** What screens show: the account's models, or the selected host's view of them. */
  hostedModels: readonly HostedModel[] = []
  /** The account's models as the relay last listed them. */
  accountHostedModels: readonly HostedModel[] = []
  hostedServerDefault: string | undefined
  hostedWithheld: WithheldModels | undefined
  vessoExtraVoices: readonly string[] = []
  seedVideoVoices: readonly string[] = []
  voiceCallVideo = false
  voiceCallVideoKnown = false
  hostedEpoch = 0

  #hostedFetchSeq = 0
  #hostedLandedSeq = 0
  /** The last fetch that a list of computers caused, and for whom. */
  #scheduled: { at: number; account: string } | undefined
  /** The list of hosts for which the catalogue was fetched. */
  #hostsSignature: string | undefined
  /** The next fetch. */
  #planned: { at: number; cancel: () => void } | undefined
  #failures = 0

  constructor(
    private readonly link: CatalogueLink,
    private readonly adapters: { clock: Clock; fetch: typeof fetch },
    private readonly followers: CatalogueFollowers,
  ) {}

  clearHostedCatalog() {
    this.hostedEpoch++
    this.#hostsSignature = undefined
    this.hostedModels = []
    this.accountHostedModels = []
    this.hostedServerDefault = undefined
    this.hostedWithheld = undefined
    this.vessoExtraVoices = []
    this.seedVideoVoices = []
    this.voiceCallVideo = false
    this.voiceCallVideoKnown = false
    this.followers.cleared()
  }

  /** The next list of hosts has everything fetched again; until then it stands. */
  readAnew() {
    this.#hostsSignature = undefined
  }

  /** Fetches when the list of hosts differs from the last one, at most once in twenty seconds for one user. */
  scheduleHostedFetch() {
    const signature = this.link.hosts
      .map(({ device, online, version = '' }) => `${device}:${Number(online)}:${version}`)
      .join('|')
    if (signature === this.#hostsSignature) return
    this.#hostsSignature = signature
    const { clock } = this.adapters
    const last = this.#scheduled
    const wait = last?.account === this.link.accountName() ? last.at + fetchSpacingMs - clock.now() : 0
    if (wait <= 0) this.#fetchNow()
    else this.#fetchAfter(wait)
  }

  /** The earlier of two counts. */
  #fetchAfter(wait: number) {
    const { clock } = this.adapters
    const at = clock.now() + wait
    if (this.#planned && this.#planned.at <= at) return
    this.#planned?.cancel()
    this.#planned = { at, cancel: clock.after(wait, this.#fetchNow) }
  }

  /** The next list of hosts counts as new, for it may have come over a new link. */
  #retryLater() {
    this.#hostsSignature = undefined
    this.#fetchAfter(Math.min(retryMs * 2 ** this.#failures++, longestRetryMs))
  }

  cancelHostedFetch() {
    this.#unplan()
    this.#scheduled = undefined
    this.#failures = 0
  }

  #unplan() {
    this.#planned?.cancel()
    this.#planned = undefined
  }

  #fetchNow = () => {
    this.#unplan()
    this.#scheduled = { at: this.adapters.clock.now(), account: this.link.accountName() }
    void this.fetchHosted()
  }

  /** Reads the account and its models; one that fails doesn't keep the other from being taken. */
  async fetchHosted() {
    const auth = this.link.httpAuth()
    if (!auth) return
    const epoch = this.hostedEpoch
    const number = ++this.#hostedFetchSeq
    const { clock, fetch } = this.adapters
    const read = (path: string, hints?: Record<string, string>) =>
      timedRequest(clock, fetchTimeoutMs, async (signal): Promise<unknown> => {
        const headers = { authorization: `Bearer ${auth.token}`, ...hints }
        const reply = await fetch(auth.base + path, { headers, signal })
        return reply.ok ? reply.json() : undefined
      })
    const replies = await Promise.all([
      read('/account/me', this.link.hintHeaders()),
      read('/v1/models'),
    ]).catch(() => undefined)
    if (epoch !== this.hostedEpoch || number < this.#hostedLandedSeq) return
    const [account, catalogue] = replies ?? []
    if (isRecord(account) && isRecord(catalogue)) this.#failures = 0
    else this.#retryLater()
    if (!replies) return
    this.#hostedLandedSeq = number
    if (isRecord(account)) this.#takeAccount(account)
    if (isRecord(catalogue)) this.#takeCatalogue(catalogue)
    this.link.changed()
  }

  #takeAccount({ credits, username, identity, authMethods }: Record<string, unknown>) {
    const { link } = this
    link.balance = typeof credits === 'number' ? credits : 0
    link.isBalanceKnown = typeof credits === 'number'
    if (typeof username === 'string' && username) link.username = normalizeAccount(username)
    link.identity = parseAccountIdentity(identity)
    link.authMethods = parseAccountSecurity(authMethods)
  }

  #takeCatalogue(catalogue: Record<string, unknown>) {
    const voiceCall = isRecord(catalogue.voice_call) ? catalogue.voice_call : {}
    this.accountHostedModels = readHostedModels(catalogue.data)
    this.hostedModels = this.accountHostedModels
    this.vessoExtraVoices = filterExtraCallVoices(voiceCall.vesso_extra_voices)
    this.seedVideoVoices = allowedVideoVoices(voiceCall.seed_video_voices)
    this.voiceCallVideo = voiceCall.video === true
    this.voiceCallVideoKnown = true
    this.hostedServerDefault = trimmedText(catalogue.default_model)
    this.hostedWithheld = parseProviderModels(catalogue.mainland_blocked)
    this.followers.renewed()
  }

  /** Shows the catalogue as the selected host sees it, from the "_hosted" part of its configuration. */
  applyHostView(view: unknown) {
    if (!isRecord(view)) return
    const { models, offeringCatalogVersion, serverDefaultModel, withheld, balance } = view
    const hasModels = Array.isArray(models) && models.length > 0
    if (hasModels || (offeringCatalogVersion === 1 && Array.isArray(models))) {
      const isOlderHost = offeringCatalogVersion === undefined
      const offerings = offeringsOf(isOlderHost ? this.accountHostedModels : [])
      this.hostedModels = readHostView(models, this.hostedModels, offerings)
    }
    if (typeof serverDefaultModel === 'string') this.hostedServerDefault = trimmedText(serverDefaultModel)
    if (hasModels && withheld !== undefined) this.hostedWithheld = parseProviderModels(withheld)
    if (typeof balance !== 'number') return
    this.link.balance = balance
    this.link.isBalanceKnown = true
  }

  /** Goes back from a host's view to the account's own. */
  showAccountCatalogue() {
    this.hostedModels = this.accountHostedModels
  }

  /** Completes a host's list of models; `epoch` is that of the moment when the list was asked for. */
  workspaceOfferings(reply: unknown, epoch: number): unknown {
    if (epoch !== this.hostedEpoch) throw new RelayLinkError('账号或中继已变化')
    return withOfferings(reply, this.accountHostedModels)
  }
}
