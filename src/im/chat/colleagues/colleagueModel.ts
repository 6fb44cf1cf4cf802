/*
 * Turns what is known of hosted, local and withheld models into a picker's list, together with the
 * label of the model in use. Hosted and local ones become cards under one kind of key, so a single
 * search finds the current one. If it isn't among them, a `ghost` stands for it, so that the user
 * still sees what is in use without being able to pick it.
 */
import type { GhostModel } from '#hosts/models/list/GhostRow.tsx'
import { type ModelCard, toModelCard } from '#hosts/models/modelCards.ts'
import { findModel, type HostedModel, officialProviderId } from '#shared/models/hostedModels.ts'
import type { LocalModel } from '#shared/models/localModels.ts'
import { findProviderModel, type WithheldModels } from '#shared/models/withheldModels.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { ModelId } from '../../data/live/cards/ColleagueModels.ts'

interface Known {
  /** Of the colleague's own conversation, else the one with which new ones begin. */
  current: ModelId | undefined
  hosted: readonly HostedModel[]
  withheld: WithheldModels | undefined
  local: readonly LocalModel[]
}

/**
 * JSON keeps the two parts apart whatever characters they contain. `readModelKey` is its
 * counterpart and expects the same order.
 */
const modelChoiceKey = ({ model, providerId }: ModelId) => JSON.stringify([providerId, model])

export function readModelKey(key: string): ModelId {
  const [providerId, model] = JSON.parse(key) as [string, string]
  return { providerId, model }
}

interface ColleagueModelChoice {
  label: string
  /** The hosted model, for its badges. */
  card?: ModelCard
  items: readonly ModelCard[]
  currentKey?: string
  ghost?: GhostModel
}

/** Which model an AI colleague works with, and which it could have. */
export function colleagueModelChoice(
  { current, hosted, local, withheld }: Known,
  tr: Translate,
): ColleagueModelChoice {
  const group = tr('那台电脑的本地模型')
  const items: ModelCard[] = [
    ...hosted.map((model) => ({
      ...toModelCard(model),
      id: model.id,
      key: modelChoiceKey({ providerId: officialProviderId, model: model.id }),
    })),
    ...local.map(({ label, model, providerId }) => ({
      key: modelChoiceKey({ providerId, model }),
      id: `${providerId}::${model}`,
      label,
      group,
      ...(model !== label && { sub: model }),
      searchExtra: `${providerId} ${model}`,
    })),
  ]
  if (!current) return { label: tr('跟随全局默认'), items }
  const isOfficial = current.providerId === officialProviderId
  // An official model may be named by an alias: `big` becomes `large`, the id its card's key is
  // made of. An unknown name stays as it is.
  const model = isOfficial ? (findModel(hosted, current.model)?.id ?? current.model) : current.model
  const card = items.find(({ key }) => key === modelChoiceKey({ ...current, model }))
  if (card) {
    const label = isOfficial ? `${tr('官方')}·${card.label}` : card.label
    // Only official models get the prefix and hand over their card.
    return { label, items, currentKey: card.key, ...(isOfficial && { card }) }
  }
  // Only official models can be withheld by region; a local one that is missing gets the general
  // note.
  const kept = isOfficial ? findProviderModel(withheld, model) : undefined
  const ghost = kept
    ? { label: kept.label, badge: tr('大陆不提供'), note: tr('正在用 · 大陆不提供，不能再选') }
    : { label: model, mono: true, note: tr('正在用 · 不在官方单里（可能已下架）') }
  return { label: model, items, ghost }
}
