/*
 * Turns untyped model lists into HostedModel records, and tidies the list inside a host's reply
 * while leaving it untyped. chatModels picks the usable entries for both readers; the account's
 * list is read with snake_case fields, a host's list with camelCase ones. offeringsOf maps model
 * ids to offerings, and from such a map readHostView and withOfferings fill in what a host didn't
 * send. Hidden models are left out of the map and are refused an offering from it as well.
 */
import { definedFields } from '#shared/definedFields.ts'
import { type HostedModel, normalizeModelAliases, officialProviderId } from '#shared/models/hostedModels.ts'
import {
  type ModelOffering,
  normalizeModelCapabilities,
  parseModelOffering,
} from '#shared/models/offerings.ts'
import { filledText, isRecord } from '#shared/records.ts'

type Fields = Record<string, unknown>
type Offerings = ReadonlyMap<string, ModelOffering>

const asNumber = (value: unknown) => (typeof value === 'number' ? value : undefined)
/**
 * A plain false gives undefined too, as do 1 and 'true', so the flag is either true or absent.
 */
const asTrue = (value: unknown) => value === true || undefined
/**
 * Zero and negative sizes count as unknown here, while asNumber lets them through.
 */
const asSize = (value: unknown) => (typeof value === 'number' && value > 0 ? value : undefined)

/**
 * Anything but an array counts as an empty list. An entry without a kind passes, and so does a
 * kind that isn't known here, since 'embedding' is the one kind turned away.
 */
const chatModels = (entries: unknown) =>
  (Array.isArray(entries) ? entries : []).filter(
    (entry): entry is Fields & { id: string } =>
      isRecord(entry) && typeof entry.id === 'string' && entry.id !== '' && entry.kind !== 'embedding',
  )

/** The account's models as the relay lists them. */
export const readHostedModels = (entries: unknown): HostedModel[] =>
  chatModels(entries).map((entry) =>
    definedFields({
      id: entry.id,
      label: filledText(entry.label) ?? entry.id,
      creditsPerToken: asNumber(entry.credits_per_token),
      contextLength: asSize(entry.context_length),
      group: filledText(entry.group),
      recommended: typeof entry.recommended === 'boolean' ? entry.recommended : undefined,
      popular: asTrue(entry.popular),
      initialPick: asTrue(entry.initial_pick),
      aliases: normalizeModelAliases(entry.aliases, entry.id),
      ...normalizeModelCapabilities({
        ...entry,
        reasoningEffort: entry.reasoning_effort,
        thinkingMode: entry.thinking_mode,
      }),
    }),
  )

/** The offerings that may stand in where a host sends none. */
export const offeringsOf = (models: readonly HostedModel[]): Offerings =>
  new Map(models.flatMap(({ id, hidden, offering }) => (offering && !hidden ? [[id, offering]] : [])))

/** The same models as a host sees them; what it leaves open is taken from the models shown before. */
export function readHostView(
  entries: unknown,
  shownBefore: readonly HostedModel[],
  offerings: Offerings,
): HostedModel[] {
  // If an id occurs twice, the later model wins.
  const known = new Map(shownBefore.map((model) => [model.id, model]))
  return chatModels(entries).map((entry) => {
    const { id } = entry
    const before = known.get(id)
    // Null or a missing field leaves the question open; an explicit false is an answer, and an
    // earlier true doesn't override it.
    const recommended = entry.recommended ?? before?.recommended
    const hidden = entry.hidden ?? before?.hidden
    // A hidden model borrows no offering. If the host sends hidden: false for a model that was
    // hidden before, the host's word counts and it may borrow again.
    const accountOffering = hidden ? undefined : offerings.get(id)
    return definedFields({
      id,
      label: filledText(entry.label) ?? id,
      creditsPerToken: asNumber(entry.creditsPerToken),
      contextLength: asNumber(entry.contextLength),
      group: filledText(entry.group ?? before?.group),
      recommended: recommended === undefined ? undefined : recommended === true,
      popular: asTrue(entry.popular),
      initialPick: (entry.initialPick ?? before?.initialPick) ? (true as const) : undefined,
      aliases: entry.aliases == null ? before?.aliases : normalizeModelAliases(entry.aliases, id),
      ...normalizeModelCapabilities({
        offering: Object.hasOwn(entry, 'offering') ? entry.offering : accountOffering,
        vision: entry.vision ?? before?.vision,
        reasoning: entry.reasoning ?? before?.reasoning,
        protocol: entry.protocol ?? before?.protocol,
        reasoningEffort: entry.reasoningEffort ?? before?.reasoningEffort,
        thinkingMode: entry.thinkingMode,
        hidden,
      }),
    })
  })
}

/** Gives the hosted models of a host's list their offerings, and nobody a praise that isn't meant. */
export function withOfferings(reply: unknown, accountModels: readonly HostedModel[]): unknown {
  if (!isRecord(reply) || !Array.isArray(reply.models)) return reply
  // Only a signed-in reply without a catalog version may borrow. In other cases the map stays
  // empty, and an entry can have just the offering it brought along.
  const isOlderHost = reply.offeringCatalogVersion === undefined && reply.loggedIn === true
  const offerings: Offerings = isOlderHost ? offeringsOf(accountModels) : new Map()
  const withOffering = (entry: unknown) => (isRecord(entry) ? cleanEntry(entry, offerings) : entry)
  return { ...reply, models: reply.models.map(withOffering) }
}

function cleanEntry(entry: Fields, offerings: Offerings): Fields {
  // popular and the offering are taken out here and come back only through the checks below;
  // offeringEvidence is dropped for good.
  const { offering: own, offeringEvidence: _, popular, recommended, ...rest } = entry
  const cleaned = { ...rest, ...(typeof recommended === 'boolean' && { recommended }) }
  const { providerId, model, hidden } = rest
  // Entries of other providers end here: they keep a boolean recommended but lose popular and any
  // offering they came with.
  if (providerId !== officialProviderId || typeof model !== 'string') return cleaned
  // Having the field decides, even when it holds null: the account's offering is then not
  // consulted.
  const offering = Object.hasOwn(entry, 'offering')
    ? parseModelOffering(own)
    : hidden
      ? undefined
      : offerings.get(model)
  return { ...cleaned, ...(popular === true && { popular }), ...(offering && { offering }) }
}
