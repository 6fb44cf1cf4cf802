/*
 * Keeps the model with which the assistant of one computer answers, and the models it offers. Two
 * commands are read together and published as one view. A choice is sent to the computer and
 * followed by a new reading whether it succeeds or fails, so the view shows what the computer says
 * and not what was asked for. While somebody listens, the return of the computer also starts a
 * reading.
 */
import { errorMessage } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { findModel, type HostedModel, officialProviderId } from '#shared/models/hostedModels.ts'
import { parseModelOffering } from '#shared/models/offerings.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'

export interface AssistantModel {
  providerId: string
  model: string
}

/** One that the computer offers. */
export interface OfferedModel extends AssistantModel {
  label: string
  /** What the computer tells of a model that is paid for with credits. */
  hosted?: Partial<HostedModel>
}

interface AssistantModelsView {
  isLoaded: boolean
  /** Why the computer couldn't be asked. */
  error: string
  current?: AssistantModel
  offered: readonly OfferedModel[]
}

type Ctl = ComputerController & Pick<MultiNodeController, 'hostedModels' | 'selectSessionModel'>

function readModel(value: unknown): AssistantModel | undefined {
  const model = isRecord(value) && filledText(value.model)
  // A model without a provider counts as official: { model: 'large' } gets officialProviderId.
  // Without a model name there is nothing to return.
  return model ? { providerId: filledText(value.providerId) ?? officialProviderId, model } : undefined
}

function readOffered(value: unknown): OfferedModel | undefined {
  const model = readModel(value)
  // readModel has already refused whatever isn't a record; the second check is for the type of
  // value.
  if (!model || !isRecord(value)) return undefined
  const label = filledText(value.label) ?? model.model
  // Local models leave hosted out, and its absence is how the settings tell them apart.
  if (model.providerId !== officialProviderId) return { ...model, label }
  const offering = parseModelOffering(value.offering)
  // An object even when the computer tells no details, so an official model still counts as
  // hosted.
  const hosted = {
    ...(offering && { offering }),
    ...(value.recommended === true && { recommended: true }),
    ...(value.popular === true && { popular: true as const }),
  }
  return { ...model, label, hosted }
}

/** With which model the assistant of a computer answers, and with which others it could. */
export class AssistantModels extends Store<AssistantModelsView> {
  readonly #reload = new Reload(() => this.#load())

  constructor(
    private readonly ctl: Ctl,
    readonly host: string,
  ) {
    super({ isLoaded: false, error: '', offered: [] })
  }

  protected override whileHeard() {
    // Only a failed reading is repeated for a new listener. The very first reading is up to the
    // caller, who has to call refresh.
    if (this.snapshot().error) void this.refresh()
    return computerOf(this.ctl, this.host).onBack(() => void this.refresh())
  }

  /**
   * Has to stand below #reload, since fields are set from top to bottom.
   */
  refresh = this.#reload.refresh

  async #load() {
    const { host } = this
    const computer = computerOf(this.ctl, host)
    const params = { world: 'workspace' }
    try {
      // If one command fails, the whole reading does: a new choice is never paired with an old
      // list.
      const [config, models] = await Promise.all([
        computer.command('workspace.config.get', params),
        computer.command('workspace.models', params),
      ])
      const list = isRecord(models) ? models : {}
      const offered = readRows(list.models, readOffered)
      // The configuration goes first; when it names no model, as in {}, the one that the list
      // calls current is taken.
      const chosen = readModel(config) ?? readModel(list.current)
      this.change({ isLoaded: true, error: '', offered, current: chosen && this.#known(chosen, offered) })
    } catch (error) {
      // An earlier success doesn't keep isLoaded true.
      this.change({ isLoaded: false, error: errorMessage(error) })
    }
  }

  /** A hosted model may be named by one of its other names. */
  #known({ model, providerId }: AssistantModel, offered: readonly OfferedModel[]): AssistantModel {
    const isListed = offered.some((one) => one.providerId === providerId && one.model === model)
    // With 'large-3' offered, an official 'large' isn't listed, so the catalogue finds it by its
    // alias and gives 'large-3'. A local model or an unknown name stays as it is.
    const named = providerId === officialProviderId && !isListed && findModel(this.ctl.hostedModels, model)
    return { providerId, model: named ? named.id : model }
  }

  /** Fails when the computer doesn't take it. */
  async choose({ model, providerId }: AssistantModel) {
    const scope = { host: this.host, world: 'workspace', sessionId: mainWorkspaceSessionId } as const
    try {
      await this.ctl.selectSessionModel(scope, { providerId, model })
    } catch (error) {
      // It may have taken it all the same.
      void this.refresh()
      // The refresh above isn't awaited, so the caller learns of the failure at once.
      throw error
    }
    // A reading that fails here ends up in the view as an error; the choice itself still succeeds.
    await this.refresh()
  }
}
