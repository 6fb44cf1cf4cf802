import { knownAccount } from '#account/knownAccount.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { type Computer, computerOf } from '#relay/hosts/computerOf.ts'
import type { HostReach, MultiNodeController } from '#relay/multiNodeController.ts'
import { type CloudIdentity, isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { hostScopeKey } from '#shared/hosts/hostScope.ts'
import { isPhoneSessionId, mainWorkspaceSessionId, type World } from '#shared/hosts/sessionIds.ts'
import { transcriptCacheKey } from '../mirror/TranscriptCache.ts'

/** What a conversation needs of the app-wide controller. */
export type ChatController = Pick<
  MultiNodeController,
  | 'account'
  | 'acknowledgeSessionModelError'
  | 'balance'
  | 'isBalanceKnown'
  | 'boundCloud'
  | 'boundCloudCurrent'
  | 'changes'
  | 'checkLinkTo'
  | 'cloudAssistTargets'
  | 'cloudScope'
  | 'command'
  | 'commandBinary'
  | 'deliverUserMessage'
  | 'deliveryStatus'
  | 'discardVoice'
  | 'fetchHosted'
  | 'fetchLocalModels'
  | 'getDefaultModel'
  | 'getSessionModel'
  | 'host'
  | 'hostedModels'
  | 'hostedWithheld'
  | 'hosts'
  | 'httpAuth'
  | 'localModels'
  | 'moduleHosts'
  | 'moduleIdentity'
  | 'moduleScope'
  | 'observeSessionModel'
  | 'onColleagues'
  | 'onConfigChanged'
  | 'onIm'
  | 'onImStatus'
  | 'onLinkRestored'
  | 'onOa'
  | 'onPrimaryChanged'
  | 'onSessionModelsChanged'
  | 'onStatus'
  | 'projectWorkspaceState'
  | 'reachOf'
  | 'runOn'
  | 'selectSessionModel'
  | 'sessionModelError'
  | 'sessionModelPending'
  | 'skillsList'
  | 'status'
  | 'subscribe'
  | 'subscribeOn'
  | 'supportsBinaryTransfer'
  | 'transcribeVoice'
  | 'uploadImages'
  | 'uploadVoice'
  | 'username'
  | 'watchHost'
>

export interface ConversationPlace {
  /** The session's id. */
  id: string
  world?: World
  /** The computer that has it; another may be selected by the time the screen opens. */
  host: string
  /** The computer doesn't know the session yet. */
  isNew?: boolean
}

/** Which conversation this is, where it lives and under which keys the phone keeps what belongs to it. */
export class ConversationBinding {
  readonly host: string
  readonly world: World
  readonly id: string
  readonly account: string
  readonly isNew: boolean
  /** A session in which the assistant controls a phone. */
  readonly isPhone: boolean
  /** The main conversation with a computer's assistant. */
  readonly isMain: boolean
  readonly isCloudHost: boolean
  readonly computer: Computer
  readonly cloudIdentity: CloudIdentity | undefined
  /** Tells a replaced cloud assistant from the one before it. */
  readonly hostScope: string
  readonly draftKey: string
  readonly queueKey: string
  readonly imageDraftKey: string
  readonly pendingKey: string
  /** All four for one account. */
  readonly leavingKey: string
  readonly stopsKey: string
  readonly cancelsKey: string
  readonly cacheKey: string
  /** Goes with commands whose answer depends on the world. */
  readonly worldParams: { world?: World }
  readonly modelScope: { host: string; world: World; sessionId: string }

  constructor(
    readonly ctl: ChatController,
    { id, world = 'code', host, isNew = false }: ConversationPlace,
    storage: KeyValueStore,
  ) {
    this.host = host
    this.world = world
    this.id = id
    this.isNew = isNew
    this.account = knownAccount(ctl, storage)
    const isWorkspace = world === 'workspace'
    this.isPhone = isWorkspace && isPhoneSessionId(id)
    this.isMain = isWorkspace && id === mainWorkspaceSessionId
    this.isCloudHost = isCloudHostId(host)
    this.cloudIdentity = cloudIdentityOf(ctl, host, world)
    this.computer = computerOf(ctl, host, world)
    this.hostScope = hostScopeKey(ctl, host, world) ?? randomId()
    const place = `${world}.${this.#storageScope()}.${id}`
    this.draftKey = `tovra.chat.draft.${place}`
    this.queueKey = `tovra.chat.queue.${place}`
    this.imageDraftKey = `tovra.chat.pending.${place}`
    const ofAccount = `inserts.${encodeURIComponent(this.account || 'unknown')}`
    this.pendingKey = `${this.queueKey}.${ofAccount}`
    this.leavingKey = `${this.queueKey}.leaving.${ofAccount}`
    this.stopsKey = `${this.queueKey}.stops.${ofAccount}`
    this.cancelsKey = `${this.queueKey}.cancels.${ofAccount}`
    this.cacheKey = transcriptCacheKey(this.account, this.hostScope, world, id)
    this.worldParams = isWorkspace || this.isCloudHost ? { world } : {}
    this.modelScope = { host, world, sessionId: id }
  }

  /** One command to the computer of this conversation, whatever is selected elsewhere. */
  hostCommand = (method: string, params?: object, timeoutMs?: number) =>
    this.computer.command(method, params, timeoutMs)

  /** Whether the computer can be asked now. */
  get reach(): HostReach {
    return this.computer.reach
  }

  /** Makes sure that the phone's own link is alive, for the computer doesn't answer. */
  checkLink() {
    this.ctl.checkLinkTo(this.host)
  }

  /** The session's model, or the one that a new session of the computer gets. */
  get model() {
    const isUnchosen = this.isNew && this.world === 'code'
    return (
      this.ctl.getSessionModel(this.modelScope) ??
      (isUnchosen ? this.ctl.getDefaultModel(this.host) : undefined)
    )
  }

  /** Takes the model that a copy of the session names, until something newer is known. */
  observeModel(record: { model?: string } | undefined) {
    if (record?.model) this.ctl.observeSessionModel(this.modelScope, record, { cached: true })
  }

  /** The state of the session's project folders, where it can have some; nothing once its assistant was replaced. */
  get project() {
    const { ctl, host, id: sessionId, world } = this
    const isKnown = world !== 'workspace' && ctl.boundCloudCurrent
    return isKnown ? ctl.projectWorkspaceState({ host, sessionId }) : undefined
  }

  /** An assistant in the cloud that was started anew finds what the user had typed. */
  #storageScope() {
    const { cloudIdentity: identity, host } = this
    if (identity) return [this.account, identity.workspaceId, host].join('.')
    return this.isCloudHost ? this.hostScope : host
  }
}

function cloudIdentityOf(ctl: ChatController, host: string, world: World) {
  if (ctl.boundCloud?.hostDeviceId === host) return ctl.boundCloud
  const ofModule = world === 'code' ? ctl.moduleIdentity(host) : undefined
  return ofModule ?? ctl.cloudAssistTargets.find((target) => target.hostDeviceId === host)
}
