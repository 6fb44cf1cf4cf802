import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { officialProviderId } from '#shared/models/hostedModels.ts'
import { type LocalModel, readLocalModels } from '#shared/models/localModels.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'

export interface ModelId {
  providerId: string
  model: string
}

/** What the computer of an AI colleague tells of its models. */
export interface ColleagueModelsView {
  isLoaded: boolean
  error: string
  /** With which new conversations begin. */
  globalModel?: ModelId
  localModels: readonly LocalModel[]
}

type ModelsController = Pick<MultiNodeController, 'command'>

const readModelId = (providerId: unknown, model: unknown): ModelId | undefined => {
  const name = filledText(model)
  return name ? { providerId: filledText(providerId) ?? officialProviderId, model: name } : undefined
}

/** The models from which an AI colleague's own conversation can choose. */
export class ColleagueModels extends Store<ColleagueModelsView> {
  readonly #reload = new Reload(() => this.#load())

  constructor(
    private readonly ctl: ModelsController,
    readonly host: string,
    readonly sessionId: string | undefined,
  ) {
    super({ isLoaded: false, error: '', localModels: [] })
  }

  refresh = this.#reload.refresh

  async #load() {
    const { ctl, host, sessionId } = this
    try {
      const [config] = await Promise.all([
        ctl.command('config.get', {}, undefined, host),
        // The controller takes the conversation's model from the answer.
        sessionId && ctl.command('sessions.get', { id: sessionId, tail: 1 }, undefined, host).catch(() => {}),
      ])
      const settings = isRecord(config) ? config : {}
      const { defaultModel, defaultProviderId, hostedModel } = settings
      this.change({
        isLoaded: true,
        error: '',
        globalModel: readModelId(defaultProviderId, filledText(hostedModel) ?? defaultModel),
        localModels: readLocalModels(settings.providers),
      })
    } catch (error) {
      this.change({ isLoaded: false, error: errorMessage(error) })
    }
  }
}
