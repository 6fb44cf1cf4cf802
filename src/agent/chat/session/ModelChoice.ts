import type { GhostModel } from '#hosts/models/list/GhostRow.tsx'
import { type ModelCard, toModelCard } from '#hosts/models/modelCards.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { findModel, officialProviderId } from '#shared/models/hostedModels.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'

interface ModelScene {
  options: readonly ModelCard[]
  currentKey?: string
  /** The present model, when it can't be chosen any more. */
  ghost?: GhostModel
  title: string
  /** What the choice changes. */
  scope: string
}

const errorNoteMs = 6000

/** The models that the conversation may use, and the choice of one. */
export class ModelChoice {
  #toldError: string | undefined

  constructor(
    private readonly binding: ConversationBinding,
    private readonly transcript: TranscriptStore,
    private readonly notices: ConversationNotices,
    /** The working folder, which a new session gets along with its model. */
    private readonly cwd: () => string,
  ) {}

  describe(hostName: string): ModelScene {
    const { ctl, model } = this.binding
    const hosted = ctl.hostedModels
    const isHosted = hosted.length > 0
    const current = model?.official ? findModel(hosted, model.model) : undefined
    const isLocal = !isHosted && model && !model.official
    return {
      options: this.#options(),
      currentKey: isLocal ? localKey(model) : current?.id,
      ghost: isHosted && model?.official && !current ? this.#ghost(model.model) : undefined,
      title: tr(isHosted ? '官方' : '本地（这台电脑自己配的）'),
      scope: this.#scope(hostName),
    }
  }

  /** Gives the conversation another model; true when it has it. */
  async chooseModel(key: string): Promise<boolean> {
    const { ctl, modelScope, model, isNew, world } = this.binding
    const { currentKey } = this.describe('')
    // After a lost answer nobody knows which one the computer has.
    if (key === currentKey && !ctl.sessionModelError(modelScope))
      return model !== undefined && !ctl.sessionModelPending(modelScope)
    const pick = this.#pickOf(key)
    if (!pick) return false
    const isFresh = isNew && world === 'code' && this.transcript.window.messages.length === 0
    const cwd = this.cwd()
    const options = isFresh ? { createIfMissing: true, updateDefault: true, ...(cwd && { cwd }) } : undefined
    try {
      await ctl.selectSessionModel(modelScope, pick, options)
      return true
    } catch (error) {
      this.notices.screen(tr(errorMessage(error)))
      return false
    }
  }

  /** Tells once that the computer didn't save the choice. */
  tellError() {
    const { ctl, modelScope } = this.binding
    const error = ctl.sessionModelError(modelScope)
    if (error && error !== this.#toldError)
      this.notices.screen(tr('模型没有保存成功：') + tr(error), errorNoteMs)
    this.#toldError = error
  }

  #options(): readonly ModelCard[] {
    const { hostedModels, localModels } = this.binding.ctl
    if (hostedModels.length > 0) return hostedModels.map(toModelCard)
    return localModels.map((local) => {
      const { label, model } = local
      const isNamed = label === model || label.endsWith(`·${model}`)
      return { key: localKey(local), label, ...(!isNamed && { sub: model }), searchExtra: model }
    })
  }

  #pickOf(key: string) {
    const { hostedModels, localModels } = this.binding.ctl
    if (hostedModels.length > 0) {
      return hostedModels.some(({ id }) => id === key)
        ? { providerId: officialProviderId, model: key }
        : undefined
    }
    const local = localModels.find((candidate) => localKey(candidate) === key)
    return local && { providerId: local.providerId, model: local.model }
  }

  #ghost(id: string): ModelScene['ghost'] {
    const withheld = findModel(this.binding.ctl.hostedWithheld?.models ?? [], id)
    return withheld
      ? {
          label: withheld.label,
          badge: tr('大陆不提供'),
          note: tr('正在用 · 大陆不提供，不能再选'),
        }
      : { label: id, mono: true, note: tr('正在用 · 不在官方单里（可能已下架）') }
  }

  #scope(name: string) {
    const { isPhone, isNew, world } = this.binding
    const { colleague, colleagueId } = this.transcript.currentWindowRecord ?? {}
    const about = (text: string) => fillPlaceholders(tr(text), { name })
    if (isPhone) return about('只改「{name}」上的手机控制')
    if (world === 'workspace') return about('只改「{name}」上的助理')
    if (colleague?.name) return fillPlaceholders(tr('只改「{name}」的模型'), { name: colleague.name })
    if (colleague || colleagueId) return tr('只改这位同事的模型')
    const isFresh = isNew && this.transcript.window.messages.length === 0
    return tr(isFresh ? '改这条新对话，以后新建也用它' : '只改这条对话')
  }
}

const localKey = ({ providerId, model }: { providerId: string; model: string }) => `${providerId}::${model}`
