import { modelDescriptionFor } from '#shared/models/descriptions.ts'
import { groupModelRoutes } from '#shared/models/routes.ts'
import { modelGroupOrder, modelTierLabel, modelTierOf } from '#shared/models/tiers.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { ModelCard } from './modelCards.ts'

/** One model with all the ways to it. */
export interface ModelFamily {
  /** How it is shown; its key is that of the way that a tap takes. */
  card: ModelCard
  routes: readonly ModelCard[]
  cheapest?: ModelCard
}

export interface ModelSection {
  /** Empty for models without a group. */
  group: string
  families: readonly ModelFamily[]
}

const idOf = ({ id, key }: ModelCard) => id ?? key
const has = (routes: readonly ModelCard[], badge: 'recommended' | 'popular') =>
  routes.some((route) => route[badge]) ? true : undefined

export function modelFamilies(
  cards: readonly ModelCard[],
  currentKey: string | undefined,
): readonly ModelFamily[] {
  return groupModelRoutes(cards, currentKey).map(({ primary, routes, cheapest }) => {
    const { offering } = primary
    if (!offering) return { card: primary, routes, cheapest }
    const ways = routes.flatMap((route) => [route.label, idOf(route), route.offering?.providerName])
    const card: ModelCard = {
      ...primary,
      label: offering.modelName,
      group: modelTierOf(offering.modelGroup, offering.modelKey),
      recommended: has(routes, 'recommended'),
      popular: has(routes, 'popular'),
      searchExtra: [offering.description, ...ways].join(' '),
    }
    return { card, routes, cheapest }
  })
}

/** Nobody can say which way is the best, so the user has to. */
export const needsProviderChoice = (
  { card, routes, cheapest }: ModelFamily,
  currentKey: string | undefined,
) => routes.length > 1 && !cheapest && card.key !== currentKey

const groupOf = ({ card }: ModelFamily) => card.group?.trim() ?? ''

export const hasModelGroups = (families: readonly ModelFamily[]) =>
  families.some((family) => groupOf(family) !== '')

/** The groups in their order, with their models in the order in which they came. */
export function modelSections(families: readonly ModelFamily[]): readonly ModelSection[] {
  const sections = new Map<string, ModelFamily[]>()
  for (const family of families) {
    const group = groupOf(family)
    sections.set(group, [...(sections.get(group) ?? []), family])
  }
  return [...sections]
    .map(([group, members]) => ({ group, families: members }))
    .sort((one, other) => modelGroupOrder(one.group) - modelGroupOrder(other.group))
}

export function modelGroupLabel(
  group: string,
  locale: string,
  families: readonly ModelFamily[],
  tr: Translate,
) {
  if (!group) return tr('其他')
  const offerings = families.flatMap(({ card }) => card.offering ?? [])
  // A model may stand here that the relay files, and names, elsewhere.
  const own = offerings.find((one) => one.groupTranslations && modelTierOf(one.modelGroup) === group)
  return modelTierLabel(group, locale, own?.groupTranslations)
}

/** How a group of models is called in few letters, for a chip. */
export function shortModelGroupLabel(...about: Parameters<typeof modelGroupLabel>) {
  const [group] = about
  const label = modelGroupLabel(...about)
  if (group && label !== group) return label
  return label.split('-')[0]!.trim() || label
}

/** Whether a search for the text finds the model. */
export function matchesModelQuery({ card }: ModelFamily, query: string, locale: string, groupLabel: string) {
  const wanted = query.trim().toLowerCase()
  const description = card.offering && modelDescriptionFor(card.offering, locale)
  return [card.label, idOf(card), card.group, card.searchExtra, groupLabel, description]
    .join(' ')
    .toLowerCase()
    .includes(wanted)
}
