/*
 * Keeps the model of each session and carries a user's choice to the host that runs it. A scope is
 * turned into a key, under which a SessionModelStore holds the bare provider and model names;
 * labels are added only when a model is read. A choice goes through the store, which shows it at
 * once and queues the command, while reports from hosts enter the same store as observations.
 * Changes in either, and in the defaults for new sessions, end in one callback that tells the
 * listeners and the link.
 */
import { Listeners } from '#shared/Listeners.ts'
import {
  findModel,
  type HostedModel,
  type ModelPick,
  officialProviderId,
} from '#shared/models/hostedModels.ts'
import type { LocalModel } from '#shared/models/localModels.ts'
import { isRecord } from '#shared/records.ts'
import { RelayLinkError } from '../errors.ts'
import type { ControllerLink, SessionModelScope } from '../link.ts'
import { DefaultModels } from './DefaultModels.ts'
import { accountKeyPrefix, modelScopeKey } from './modelScopes.ts'
import {
  isOfficial,
  type ObserveOptions,
  SessionModelStore,
  type SessionModelValue,
} from './SessionModelStore.ts'

type ModelsLink = Pick<ControllerLink, 'accountName' | 'changed' | 'cloudTargets' | 'command' | 'host'>

/** The models whose labels are known. */
interface KnownModels {
  /**
   * Asked again at each description, so a label can appear or change after the model was stored.
   */
  hosted(): readonly HostedModel[]
  local(): readonly LocalModel[]
}

/**
 * For a session in the code world these fields go into the command as they stand, so one added
 * here reaches the host too.
 */
interface SelectModelOptions {
  /** New sessions of the host get the model too. */
  updateDefault?: boolean
  createIfMissing?: boolean
  cwd?: string
}

/**
 * A missing or zero context length leaves the field out altogether instead of setting it to
 * undefined.
 */
export const localPick = ({ providerId, model, label, contextLength }: LocalModel): ModelPick => ({
  providerId,
  model,
  label,
  official: false,
  ...(contextLength && { contextLength }),
})

/** Which model each session runs with. */
export class SessionModels {
  readonly defaults: DefaultModels
  readonly #store = new SessionModelStore()
  readonly #sessionModelListeners = new Listeners()
  /**
   * The method is handed on without its object, so it has to work without being called on the
   * listeners.
   */
  readonly onSessionModelsChanged = this.#sessionModelListeners.add

  constructor(
    private readonly link: ModelsLink,
    private readonly known: KnownModels,
  ) {
    this.defaults = new DefaultModels(link, this.#modelChanged)
  }

  /**
   * An arrow function, because the store and the defaults call it as a bare callback.
   */
  #modelChanged = () => {
    this.#sessionModelListeners.tell()
    this.link.changed()
  }

  /**
   * Worked out from the link at each call. A scope without a host therefore follows the selected
   * one, and the same scope can lead to another entry later.
   */
  #key = (scope: SessionModelScope) => modelScopeKey(this.link, scope)

  getSessionModel = (scope: SessionModelScope) => this.describeModel(this.#store.get(this.#key(scope)))

  getDefaultModel = (host = this.link.host) =>
    host ? this.describeModel(this.defaults.get(this.defaults.keyOf(host))) : undefined

  sessionModelPending = (scope: SessionModelScope) => this.#store.pending(this.#key(scope))

  /** Why the last choice wasn't saved, until it is acknowledged. */
  sessionModelError = (scope: SessionModelScope) => this.#store.error(this.#key(scope))

  acknowledgeSessionModelError(scope: SessionModelScope) {
    if (this.#store.acknowledgeError(this.#key(scope))) this.#modelChanged()
  }

  /**
   * A model that isn't in the known lists is still described, with its own name as the label. An
   * alias is replaced by the catalogue's id: 'sun' becomes 'sol' with the label 'Sol'.
   */
  describeModel(value: Pick<SessionModelValue, 'providerId' | 'model'> | undefined): ModelPick | undefined {
    if (!value) return undefined
    const { providerId = officialProviderId, model } = value
    if (!isOfficial(value)) {
      const local = this.known.local().find((one) => one.providerId === providerId && one.model === model)
      return local ? localPick(local) : { providerId, model, label: model, official: false }
    }
    const found = findModel(this.known.hosted(), model)
    const { id = model, label = model, contextLength } = found ?? {}
    return { providerId, model: id, label, official: true, ...(contextLength && { contextLength }) }
  }

  sessionModelGeneration = (scope: SessionModelScope) => this.#store.generation(this.#key(scope))

  /** Takes the model that a host or a stored copy names for a session. */
  observeSessionModel(scope: SessionModelScope, reply: object, options?: ObserveOptions) {
    // The reply is untyped, so each field is taken only when it has the right type; without a
    // model name the whole reply is passed over.
    const { providerId, model, modelRevision, revision: plainRevision } = reply as Record<string, unknown>
    if (typeof model !== 'string') return
    // Workspace replies count the changes to the model under a name of their own.
    const revision = scope.world === 'workspace' ? modelRevision : plainRevision
    const value = {
      model,
      ...(typeof providerId === 'string' && { providerId }),
      ...(typeof revision === 'number' && { revision }),
    }
    if (this.#store.observe(this.#key(scope), value, options)) this.#modelChanged()
  }

  /** Changes the model at once here and after earlier changes on the host; fails when the host doesn't save it. */
  selectSessionModel(
    scope: SessionModelScope,
    { providerId = officialProviderId, model }: Pick<SessionModelValue, 'providerId' | 'model'>,
    options: SelectModelOptions = {},
  ): Promise<void> {
    const { link, defaults } = this
    // Host, account and cloud target are fixed when the choice is made, as the save may run much
    // later, behind others.
    const { host = link.host, world = 'code', sessionId, colleagueId } = scope
    const account = link.accountName()
    const target = host ? link.cloudTargets.get(host) : undefined
    const isCloud = host?.startsWith('cloud-')
    const defaultKey = options.updateDefault && host ? defaults.keyOf(host) : undefined
    // Has to be read before the new save is registered below; otherwise the save would wait for
    // itself and never end.
    const defaultBefore = defaultKey ? defaults.pendingSave(defaultKey) : undefined
    // A configuration read that is already under way may no longer overwrite the default with what
    // the host had before.
    if (defaultKey) defaults.outdate(defaultKey)

    const save = async () => {
      // The store queues the choices of one session, but two sessions can both set the same host's
      // default. This keeps those in order too; whether the earlier one failed doesn't matter
      // here.
      await defaultBefore?.catch(() => {})
      // Checked after the waiting and before the command, so a choice made under one account isn't
      // sent under another.
      if (link.accountName() !== account) throw new Error('账号已切换，请重新选择模型')
      // A cloud host must have had a target when the choice was made and still have that very one.
      if (host && isCloud && (!target || link.cloudTargets.get(host) !== target)) {
        throw new RelayLinkError('云 Nimbra 身份已变化')
      }
      // The provider and model come after the options, so nothing in the options can replace them.
      const params = {
        ...(isCloud && { world, ...(colleagueId && { colleagueId }) }),
        sessionId,
        ...(world === 'code' && options),
        providerId,
        model,
      }
      const method = world === 'workspace' ? 'workspace.setModel' : 'session.setModel'
      // The host is named because another one may be selected by now.
      const reply = await link.command(method, params, undefined, host)
      // Set only once the host has accepted the model; a refused choice leaves the earlier default
      // in place.
      if (defaultKey) defaults.set(defaultKey, { providerId, model })
      const { modelRevision, revision } = isRecord(reply) ? reply : {}
      // Anything but a number makes the store distrust plain answers that name another model until
      // the host confirms this one or sends a notice.
      return { revision: world === 'workspace' ? modelRevision : revision }
    }
    const value = { providerId, model }
    // The key is made with the host fixed above, so it matches the host that gets the command.
    const operation = this.#store.select(this.#key({ ...scope, host }), value, save, this.#modelChanged)
    // The store starts the save only after an await, so the default is registered as being saved
    // before the command can go out.
    if (defaultKey) defaults.saving(defaultKey, value, operation)
    return operation
  }

  /** Settles when the session's choices have reached its host; without a session, those of the whole account. */
  waitForModelSaves(scope?: SessionModelScope) {
    const key = scope && this.#key(scope)
    const prefix = accountKeyPrefix(this.link)
    // The store looks again after each round, so choices made during the wait are waited for as
    // well. The account is the one at the time of the call.
    return this.#store.flush((candidate) => (key ? candidate === key : candidate.startsWith(prefix)))
  }

  waitForDefaultModelSave = (host: string) => this.defaults.waitForDefaultModelSave(host)

  observeDefaultModel(host: string, model: SessionModelValue) {
    this.defaults.set(this.defaults.keyOf(host), model)
  }
}
