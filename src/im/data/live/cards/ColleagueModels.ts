/*
 * Keeps the models an AI colleague's conversation can choose from in step with the computer it
 * runs on. While somebody listens, it loads them at the start, on notices from the computer, when
 * that comes online, and at intervals after a failure. These triggers share one `Reload`, and the
 * result goes to the listeners as a state in which a failure leaves the known models alone.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { officialProviderId } from '#shared/models/hostedModels.ts'
import { type LocalModel, readLocalModels } from '#shared/models/localModels.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { PerChat } from '../../PerChat.ts'

const retryMs = 5000

export interface ModelId {
  providerId: string
  model: string
}

/** What the computer of an AI colleague tells of its models. */
interface ColleagueModelState {
  /**
   * Stays true when a later loading fails, so known models can be shown beside the error.
   */
  isLoaded: boolean
  /**
   * Also what the retry goes by: as long as it is empty, the timer asks for nothing.
   */
  error: string
  /** With which new conversations begin. */
  globalModel?: ModelId
  localModels: readonly LocalModel[]
}

type ModelsController = ComputerController & Pick<MultiNodeController, 'hosts' | 'watchHost'>

/**
 * Without a name there is no model; without a provider the official one is meant.
 */
const readModelId = (providerId: unknown, model: unknown): ModelId | undefined => {
  const name = filledText(model)
  return name ? { providerId: filledText(providerId) ?? officialProviderId, model: name } : undefined
}

/** The models from which an AI colleague's own conversation can choose. It follows the computer while it is looked at. */
export class ColleagueModels extends Store<ColleagueModelState> {
  readonly #reload = new Reload(() => this.#load())

  constructor(
    private readonly ctl: ModelsController,
    readonly host: string,
    readonly sessionId: string,
    private readonly clock: Clock = systemClock,
  ) {
    super({ isLoaded: false, error: '', localModels: [] })
  }

  protected override whileHeard() {
    const { ctl, host, sessionId } = this
    // `changes` may tell of anything, so the former state is kept to load just at the step from
    // offline to online.
    let wasOnline = this.#isOnline()
    const stops = [
      ctl.watchHost(host, {
        config: () => void this.loadColleagueModels(),
        // The controller takes a model that is named.
        sessions: (notice) =>
          void (notice.sessionId === sessionId && !notice.model && this.loadColleagueModels()),
      }),
      ctl.changes.subscribe(() => {
        const isOnline = this.#isOnline()
        if (isOnline && !wasOnline) void this.loadColleagueModels()
        wasOnline = isOnline
      }),
      this.clock.every(retryMs, () => void (this.snapshot().error && this.loadColleagueModels())),
    ]
    void this.loadColleagueModels()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /**
   * A computer missing from the list counts as offline.
   */
  #isOnline = () => this.ctl.hosts.some(({ device, online }) => device === this.host && online)

  loadColleagueModels = this.#reload.refresh

  /**
   * The two commands fail differently: without the settings the loading has failed, while a
   * conversation that can't be read is passed over. Both have to be settled before the state
   * changes, so `isLoaded` also means that the question about the conversation is over.
   */
  async #load() {
    const computer = computerOf(this.ctl, this.host, 'code')
    try {
      const [config] = await Promise.all([
        computer.command('config.get'),
        // The controller takes the conversation's model from the answer.
        computer.command('sessions.get', { id: this.sessionId, tail: 1 }).catch(() => {}),
      ])
      const settings = isRecord(config) ? config : {}
      const { defaultModel, defaultProviderId, hostedModel } = settings
      // A hosted model goes before the default one. Settings of just `{ hostedModel: 'large' }`
      // give `large` at the official provider.
      this.change({
        isLoaded: true,
        error: '',
        globalModel: readModelId(defaultProviderId, filledText(hostedModel) ?? defaultModel),
        localModels: readLocalModels(settings.providers),
      })
    } catch (error) {
      // Sets the error alone, so the models loaded before stay.
      this.change({ error: errorMessage(error) })
    }
  }
}

/** The `ColleagueModels` of each computer and conversation, as last seen. */
export const colleagueModelsFor = perSignIn((ctl: ModelsController) => {
  // `PerChat` is given one text as key, so the pair is packed as JSON, which keeps `["a","b c"]`
  // apart from `["a b","c"]` and can be unpacked here.
  const known = new PerChat((key) => {
    const [host, sessionId] = JSON.parse(key) as [string, string]
    return new ColleagueModels(ctl, host, sessionId)
  })
  return (host: string, sessionId: string) => known.of(JSON.stringify([host, sessionId]))
})
