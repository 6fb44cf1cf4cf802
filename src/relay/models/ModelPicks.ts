import { defaultChatModel } from '#shared/models/chatModel.ts'
import {
  findModel,
  type HostedModel,
  type ModelPick,
  officialProviderId,
} from '#shared/models/hostedModels.ts'
import { type LocalModel, readLocalModels } from '#shared/models/localModels.ts'
import { findProviderModel, type ProviderModel } from '#shared/models/withheldModels.ts'
import { filledText, isRecord } from '#shared/records.ts'
import type { HostSettings } from '../hosts/HostSettings.ts'
import type { ControllerLink } from '../link.ts'
import type { HostedCatalogue } from './HostedCatalogue.ts'
import { isOfficial } from './SessionModelStore.ts'
import { localPick, type SessionModels } from './SessionModels.ts'

type PickLink = Pick<
  ControllerLink,
  'accountName' | 'changed' | 'cloudTargets' | 'command' | 'host' | 'hostedEpoch' | 'key'
>

interface PickParts {
  hosted: Pick<
    HostedCatalogue,
    'applyHostView' | 'hostedModels' | 'hostedServerDefault' | 'hostedWithheld' | 'showAccountCatalogue'
  >
  sessionModels: Pick<SessionModels, 'defaults' | 'selectSessionModel'>
  settings: Pick<HostSettings, 'expectConfig' | 'resetChatModel' | 'resetPermissionModeScope'>
}

/** A model by name; one that names no model stands for any of its provider. */
interface NamedModel {
  providerId?: string
  model?: string
}

const hostedPick = ({ id, label, contextLength }: HostedModel | ProviderModel): ModelPick => ({
  providerId: officialProviderId,
  model: id,
  label,
  official: true,
  ...(contextLength && { contextLength }),
})

/** The model for new work on the selected host, and what there is to choose from. */
export class ModelPicks {
  pick: ModelPick | undefined
  /** The models of the selected host's own providers. */
  localModels: readonly LocalModel[] = []
  /** The user chose the pick, so it stays as long as the model exists. */
  #userPicked = false
  /** What the selected host gives to new sessions. */
  #desktopDefault: NamedModel | undefined
  /** What the session on screen asks for. */
  #sessionModelReq: NamedModel | undefined
  #modelFetchGeneration = 0

  constructor(
    private readonly link: PickLink,
    private readonly parts: PickParts,
  ) {}

  selectHost(device: string) {
    this.link.host = device
    this.link.changed()
    void this.fetchLocalModels()
  }

  /** Another host was selected, or none: nothing of the one before is shown for it. */
  hostChanged() {
    this.parts.settings.resetPermissionModeScope()
    this.parts.settings.resetChatModel()
    this.parts.hosted.showAccountCatalogue()
    this.localModels = []
    this.#desktopDefault = undefined
    this.#sessionModelReq = undefined
    this.pick = undefined
    this.#userPicked = false
  }

  /** Reads the selected host's configuration: its own models, its view of the hosted ones, its settings. */
  async fetchLocalModels() {
    const { link, parts } = this
    const { host, hostedEpoch } = link
    if (!host || (!link.key && !link.cloudTargets.has(host))) return
    const account = link.accountName()
    const fetch = ++this.#modelFetchGeneration
    const { defaults } = parts.sessionModels
    const defaultKey = defaults.keyOf(host)
    const defaultGeneration = defaults.generation(defaultKey)
    const takeSettings = parts.settings.expectConfig()
    const config = await link.command('config.get', {}, undefined, host).catch(() => undefined)
    const isWanted =
      hostedEpoch === link.hostedEpoch &&
      host === link.host &&
      fetch === this.#modelFetchGeneration &&
      account === link.accountName()
    if (!isWanted || !isRecord(config)) return

    takeSettings(config)
    parts.hosted.applyHostView(config._hosted)
    this.localModels = readLocalModels(config.providers)
    const providerId = filledText(config.defaultProviderId)
    const model = filledText(config.hostedModel) ?? filledText(config.defaultModel)
    this.#desktopDefault = { ...(providerId && { providerId }), ...(model && { model }) }
    if (model) defaults.read(defaultKey, { ...this.#desktopDefault, model }, defaultGeneration)
    this.ensurePick()
    link.changed()
  }

  /** Makes sure that the pick can be used; hosted models go before a host's own. */
  ensurePick() {
    if (this.#userPicked && this.#isPickThere()) return
    this.#userPicked = false
    const hasHosted = this.parts.hosted.hostedModels.length > 0
    this.pick =
      this.#requestedPick(hasHosted) ?? (hasHosted ? this.#defaultHostedPick() : this.#defaultLocalPick())
  }

  #isPickThere() {
    if (!this.pick) return false
    const { official, model, providerId } = this.pick
    const { hostedModels, hostedWithheld } = this.parts.hosted
    if (official) {
      return hostedModels.some(({ id }) => id === model) || Boolean(findProviderModel(hostedWithheld, model))
    }
    return !hostedModels.length && this.#findLocal(providerId, model) !== undefined
  }

  #requestedPick(hasHosted: boolean) {
    const { providerId, model } = this.#sessionModelReq ?? {}
    if (!model) return undefined
    if (providerId === officialProviderId || (!providerId && hasHosted)) return this.#findHosted(model)
    const local = hasHosted || !providerId ? undefined : this.#findLocal(providerId, model)
    return local && localPick(local)
  }

  #defaultHostedPick() {
    const { hostedModels, hostedServerDefault } = this.parts.hosted
    const { model } = this.#desktopDefault ?? {}
    const ofHost = model && isOfficial(this.#desktopDefault!) ? this.#findHosted(model) : undefined
    if (ofHost) return ofHost
    const usual = defaultChatModel(hostedModels, hostedServerDefault)
    return usual && hostedPick(usual)
  }

  #defaultLocalPick() {
    const { providerId, model } = this.#desktopDefault ?? {}
    const ofProvider = this.localModels.filter((local) => local.providerId === providerId)
    const local = ofProvider.find((one) => one.model === model) ?? ofProvider[0] ?? this.localModels[0]
    return local && localPick(local)
  }

  #findHosted(name: string) {
    const { hostedModels, hostedWithheld } = this.parts.hosted
    const found = findModel(hostedModels, name) ?? findProviderModel(hostedWithheld, name)
    return found && hostedPick(found)
  }

  #findLocal = (providerId: string, model: string) =>
    this.localModels.find((local) => local.providerId === providerId && local.model === model)

  /** Picks a model by its provider's id, "::" and its own; for a session, or for new work. */
  selectByKey(key: string, sessionId?: string) {
    const separator = key.indexOf('::')
    if (separator < 0) return
    const pick = this.#pickOf(key.slice(0, separator), key.slice(separator + 2))
    if (!pick) return
    const { providerId, model } = pick
    this.pick = pick
    this.#userPicked = true
    this.#sessionModelReq = { providerId, model }
    if (sessionId) {
      this.parts.sessionModels.selectSessionModel({ sessionId }, pick).catch(() => {})
    } else if (pick.official) void this.#saveForNewWork(pick)
    this.link.changed()
  }

  #pickOf(providerId: string, model: string) {
    if (providerId === officialProviderId) {
      const hosted = this.parts.hosted.hostedModels.find(({ id }) => id === model)
      return hosted && hostedPick(hosted)
    }
    const local = this.#findLocal(providerId, model)
    return local && localPick(local)
  }

  /** Once the host has the pick it is the host's, and follows what the host says. */
  async #saveForNewWork(pick: ModelPick) {
    try {
      await this.link.command('model.set', { model: pick.model })
    } catch {
      return
    }
    if (this.pick === pick) this.#userPicked = false
  }

  /** Follows the model of the session on screen. */
  applySessionModel(providerId: string | undefined, model: string | undefined) {
    this.#sessionModelReq = model ? { model, ...(providerId && { providerId }) } : undefined
    this.#userPicked = false
    this.ensurePick()
    this.link.changed()
  }
}
