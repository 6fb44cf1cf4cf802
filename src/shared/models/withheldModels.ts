/*
 * Turns an untyped reply about withheld models into checked, trimmed records and looks one up by
 * what the user or a setting calls it. A broken model entry is dropped without spoiling the
 * others, while an unusable optional value only becomes undefined. The lookup relies on the
 * trimming done while parsing.
 */
import { definedFields } from '../definedFields.ts'
import { isRecord } from '../records.ts'
import { isBlank, oneLine } from '../text/whitespace.ts'

export interface ProviderModel {
  id: string
  label: string
  aliases: string[]
  protocol?: 'anthropic' | 'openai'
  thinkingMode?: 'budget' | 'adaptive'
  vision?: boolean
  reasoning?: boolean
  contextLength?: number
  maxOutputTokens?: number
}

/** Hosted models that aren't offered in the user's region, and why. */
export interface WithheldModels {
  message: string
  models: ProviderModel[]
}

const messageMaxLength = 200

const isText = (value: unknown): value is string => typeof value === 'string' && !isBlank(value)

const asFlag = (value: unknown) => (typeof value === 'boolean' ? value : undefined)

/**
 * Numbers in strings, fractions, zero and negative values all give undefined: 8192 is kept, "8192"
 * isn't.
 */
const asSize = (value: unknown) =>
  Number.isSafeInteger(value) && Number(value) > 0 ? Number(value) : undefined

export function parseProviderModels(value: unknown): WithheldModels | undefined {
  if (!isRecord(value) || !isText(value.message) || !Array.isArray(value.models)) return
  const models = value.models.flatMap((entry: unknown) => readModel(entry) ?? [])
  // A list without one usable model counts as no answer, so a parsed result holds at least one
  // model.
  return models.length ? { message: value.message.trim().slice(0, messageMaxLength), models } : undefined
}

function readModel(entry: unknown): ProviderModel | undefined {
  if (!isRecord(entry) || !isText(entry.id)) return
  const { label, aliases, protocol, thinking_mode: thinkingMode } = entry
  // Ids are compared strictly with trimmed input later, so an untrimmed id could never be found.
  const id = entry.id.trim()
  const names: unknown[] = Array.isArray(aliases) ? aliases : []
  return definedFields({
    id,
    label: isText(label) ? label.trim() : id,
    aliases: names
      .filter(isText)
      .map((name) => name.trim())
      .filter((name) => name !== id),
    protocol: protocol === 'anthropic' || protocol === 'openai' ? protocol : undefined,
    thinkingMode: thinkingMode === 'budget' || thinkingMode === 'adaptive' ? thinkingMode : undefined,
    vision: asFlag(entry.vision),
    reasoning: asFlag(entry.reasoning),
    contextLength: asSize(entry.context_length),
    maxOutputTokens: asSize(entry.max_output_tokens),
  })
}

/**
 * Only labels are compared without regard to case; ids and aliases must match exactly.
 */
const comparable = (label: string) => oneLine(label).toLowerCase()

/** Finds a withheld model by id or alias, else by its label. */
export function findProviderModel(
  withheld: WithheldModels | undefined,
  idOrLabel: string,
): ProviderModel | undefined {
  // Ids and aliases of all models are tried before any label, so a label that equals another
  // model's id doesn't win.
  const text = idOrLabel.trim()
  if (!withheld || !text) return
  return (
    withheld.models.find(({ id, aliases }) => id === text || aliases.includes(text)) ??
    withheld.models.find(({ label }) => comparable(label) === comparable(text))
  )
}
