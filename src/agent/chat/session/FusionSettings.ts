import { tr } from '#i18n/locale.ts'
import { isLinkDownError, isUnknownMethodError } from '#relay/errors.ts'
import { fieldsOf, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'

export interface FusionPick {
  providerId?: string
  model: string
  label?: string
}

/** What only newer computers know of it, and of its models, stays in it as it came. */
interface Fusion {
  models: readonly FusionPick[]
  maxRounds: number
}

interface FusionDraft extends Fusion {
  enabled: boolean
}

interface FusionView {
  /** Why several models can't deliberate here: a computer without a desktop, or an old one. */
  unsupported?: 'cli' | 'old'
  saved?: Fusion
  /** Models of the computer's own that may take part. */
  localOptions: readonly FusionPick[]
  /** The settings while they are open. */
  draft?: FusionDraft
}

const mostModels = 3
const usualRounds = 3
const fewestModels = 2
const noteMs = 6000

/** Which models deliberate before the assistant of a coding session answers. */
export class FusionSettings extends Store<FusionView> {
  #isEdited = false
  /** What the computer hasn't confirmed: the settings open with it again. */
  #unsaved: FusionDraft | undefined
  #savings = 0

  constructor(
    private readonly binding: ConversationBinding,
    private readonly notices: ConversationNotices,
  ) {
    super({ localOptions: [] })
  }

  async load() {
    const { binding } = this
    if (binding.world === 'workspace') return
    const savings = this.#savings
    try {
      const reply = await binding.hostCommand('fusion.get', this.#session())
      const { supported, fusion, localOptions } = isRecord(reply) ? reply : {}
      this.change({
        unsupported: supported === false ? 'cli' : undefined,
        // What was asked before a choice knows nothing of it.
        ...(savings === this.#savings && { saved: readFusion(fusion) }),
        localOptions: Array.isArray(localOptions)
          ? localOptions.flatMap((option) => readPick(option) ?? [])
          : [],
      })
      if (this.snapshot().draft && !this.#isEdited) this.change({ draft: this.#newDraft() })
    } catch (error) {
      if (!isUnknownMethodError(error)) return
      const row = binding.ctl.hosts.find(({ device }) => device === binding.host)
      this.change({ unsupported: row?.client === 'cli' ? 'cli' : 'old' })
    }
  }

  openFusionSettings() {
    const { unsupported } = this.snapshot()
    if (unsupported) {
      const text =
        unsupported === 'cli'
          ? '这台电脑是命令行宿主（pemberlo serve），不跑融合商议'
          : '这台电脑上的 Pemberlo 版本旧，不支持融合商议，请先更新那台电脑'
      return this.notices.screen(tr(text), noteMs)
    }
    this.#isEdited = this.#unsaved !== undefined
    this.change({ draft: this.#unsaved ?? this.#newDraft() })
    void this.load()
  }

  setEnabled = (enabled: boolean) => this.#edit({ enabled })

  setMaxRounds = (maxRounds: number) => this.#edit({ maxRounds })

  toggle(pick: FusionPick) {
    const { models = [] } = this.snapshot().draft ?? {}
    const others = models.filter((model) => fusionModelKey(model) !== fusionModelKey(pick))
    if (others.length < models.length) this.#edit({ models: others })
    else if (models.length < mostModels) this.#edit({ models: [...models, pick] })
  }

  /** Closes the settings and saves what was changed. */
  async close() {
    const { draft, saved } = this.snapshot()
    this.change({ draft: undefined })
    if (!draft || !this.#isEdited) return
    const { enabled, models, maxRounds } = draft
    const fusion = enabled && models.length >= fewestModels ? { ...saved, models, maxRounds } : undefined
    this.#unsaved = draft
    this.change({ saved: fusion })
    const saving = ++this.#savings
    const isLatest = () => saving === this.#savings
    const save = () => this.binding.hostCommand('fusion.set', { ...this.#session(), fusion: fusion ?? null })
    try {
      // The answer may have got lost on a breaking line; to save the same twice does no harm.
      const reply = await save().catch((error) => {
        if (!isLinkDownError(error) || !isLatest()) throw error
        return save()
      })
      if (!isLatest()) return
      this.#unsaved = undefined
      this.change({ saved: readFusion(isRecord(reply) ? reply.fusion : undefined) })
    } catch {
      if (!isLatest()) return
      this.change({ saved })
      this.notices.failed(tr('商议设置保存失败（电脑端未响应），请稍后再试。'), noteMs)
      // Without an answer only the computer knows which models deliberate.
      void this.load()
    }
  }

  #edit(changes: Partial<FusionDraft>) {
    const { draft } = this.snapshot()
    if (!draft) return
    this.#isEdited = true
    this.change({ draft: { ...draft, ...changes } })
  }

  #newDraft(): FusionDraft {
    const { models = [], maxRounds = usualRounds } = this.snapshot().saved ?? {}
    return { enabled: isActiveFusion({ models, maxRounds }), models, maxRounds }
  }

  #session = () => ({ sessionId: this.binding.id, ...this.binding.worldParams })
}

/** With fewer models there is nobody to agree with. */
export const isActiveFusion = (fusion: Fusion | undefined) => (fusion?.models.length ?? 0) >= fewestModels

/** Tells the models of a deliberation apart. */
export const fusionModelKey = ({ providerId = 'official', model }: FusionPick) => `${providerId}:${model}`

function readPick(value: unknown): FusionPick | undefined {
  if (!isRecord(value) || typeof value.model !== 'string') return undefined
  const { providerId, model, label } = value
  return {
    model,
    ...(typeof providerId === 'string' && { providerId }),
    ...(typeof label === 'string' && { label }),
  }
}

function readChosen(value: unknown): FusionPick | undefined {
  const pick = readPick(value)
  const { label, providerId, ...later } = fieldsOf(value)
  return pick && { ...later, ...pick }
}

function readFusion(value: unknown): Fusion | undefined {
  if (!isRecord(value) || !Array.isArray(value.models)) return undefined
  const maxRounds = Number(value.maxRounds)
  return {
    ...value,
    models: readRows(value.models, readChosen),
    maxRounds: maxRounds >= 1 && maxRounds <= 5 ? maxRounds : usualRounds,
  }
}
