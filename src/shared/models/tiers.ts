import { type LocaleTexts, localizedText } from './catalogTexts.ts'

const internalTier = '内部模型'

/** The tiers in their order, with their English names. */
const modelTierNames: ReadonlyMap<string, string> = new Map([
  ['中国旗舰', 'China Flagship'],
  ['中国性价比', 'China Value'],
  ['美国性价比', 'US Value'],
  ['美国旗舰', 'US Flagship'],
  [internalTier, 'Internal'],
])

/** Models that the relay files under the US flagships but that are shown as US value. */
const usValueModelIds: readonly string[] = [
  'claude-haiku-5.5',
  'claude-sonnet-5.5',
  'composer-2.5',
  'gpt-6.1-sol',
  'gpt-6.1-terra',
  'gpt-6.2-sol',
]

/** The tier of a model, from the group that the relay files it under. */
export function modelTierOf(group: string, modelKey = ''): string {
  const name = group.trim()
  switch (name) {
    case '中国旗舰-Ultimate':
      return '中国旗舰'
    case '中国超高性价比模型':
      return '中国性价比'
    case '美国超高性价比模型':
      return '美国性价比'
    case '美国旗舰-US ultimate':
      return usValueModelIds.includes(modelKey) ? '美国性价比' : '美国旗舰'
    default:
      return name
  }
}

const shownTiers = [...modelTierNames.keys()].filter((name) => name !== internalTier)

/** Groups are shown in rising order: the tiers, other groups, models without one, internal models. */
export function modelGroupOrder(group?: string): number {
  if (!group) return shownTiers.length + 1
  if (group === internalTier) return shownTiers.length + 2
  const rank = shownTiers.indexOf(group)
  return rank < 0 ? shownTiers.length : rank
}

export const modelTierLabel = (tier: string, locale: string, translations?: LocaleTexts) =>
  localizedText(tier, locale, translations, modelTierNames.get(tier))
