/*
 * Turns unknown values into typed offerings and capabilities, copying just the fields it knows. An
 * offering is all or nothing: its parsers answer undefined for a bad field, and one such answer
 * rejects the whole. Capabilities are judged one by one, so a bad offering among them costs only
 * itself.
 */
import { definedFields } from '../definedFields.ts'
import { isCount, isRecord } from '../records.ts'
import { cleanText, type LocaleTexts, parseCatalogKey, parseLocaleTexts } from './catalogTexts.ts'

interface ModelMeasurement {
  cohort: string
  /** The day of the measurement, YYYY-MM-DD. */
  date: string
  samples: number
}

/** A hosted model as it is offered for chat: what it is, who serves it, how it did in measurements. */
export interface ModelOffering {
  /** Identifies the model across providers. */
  modelKey: string
  modelName: string
  /** The tier as the relay names it. */
  modelGroup: string
  /** In Chinese. */
  description: string
  providerKey: string
  providerName: string
  groupTranslations?: LocaleTexts
  descriptionTranslations?: LocaleTexts
  /**
   * Set by the parser only when true, and never together with mixedDirect.
   */
  officialDirect?: true
  mixedDirect?: true
  speed?: ModelMeasurement & { firstTokenMs: number; tokensPerSecond: number }
  quality?: ModelMeasurement & { passed: number }
}

/** What a hosted model can do. */
export interface ModelCapabilities {
  offering?: ModelOffering
  vision?: boolean
  reasoning?: boolean
  protocol?: 'openai' | 'anthropic'
  /** The model takes an effort setting. */
  reasoningEffort?: boolean
  thinkingMode?: 'adaptive' | 'budget'
  hidden?: true
}

/** Reads an offering; one bad field rejects it whole. */
export function parseModelOffering(value: unknown): ModelOffering | undefined {
  if (!isRecord(value)) return
  const modelKey = parseCatalogKey(value.modelKey)
  const modelName = cleanText(value.modelName, 100)
  const modelGroup = cleanText(value.modelGroup, 96)
  const description = cleanText(value.description, 200)
  const providerKey = parseCatalogKey(value.providerKey)
  const providerName = cleanText(value.providerName, 64)
  if (!modelKey || !modelName || !modelGroup || !description || !providerKey || !providerName) return

  const { officialDirect, mixedDirect } = value
  // Null and the text "true" reject the offering. Two false flags are fine, and neither reaches
  // the result.
  if (!isOptionalFlag(officialDirect) || !isOptionalFlag(mixedDirect) || (officialDirect && mixedDirect)) {
    return
  }
  const optional = {
    groupTranslations: parseLocaleTexts(value.groupTranslations, 96),
    descriptionTranslations: parseLocaleTexts(value.descriptionTranslations, 320),
    speed: parseSpeed(value.speed),
    quality: parseQuality(value.quality),
  }
  // The parsers answer undefined for an absent field as well as for a bad one, so the input has to
  // tell them apart: a speed of null is present and rejects the offering, while undefined counts
  // as absent.
  const isSpoilt = Object.entries(optional).some(
    ([name, parsed]) => value[name] !== undefined && parsed === undefined,
  )
  if (isSpoilt) return
  const { groupTranslations, descriptionTranslations, speed, quality } = optional
  return definedFields({
    modelKey,
    modelName,
    modelGroup,
    description,
    providerKey,
    providerName,
    groupTranslations,
    descriptionTranslations,
    officialDirect: officialDirect || undefined,
    mixedDirect: mixedDirect || undefined,
    speed,
    quality,
  })
}

/**
 * Checks what speed and quality share. The result is built from three known fields, so callers can
 * spread it without carrying others along.
 */
function parseMeasurement(value: Record<string, unknown> | undefined): ModelMeasurement | undefined {
  const cohort = cleanText(value?.cohort, 180)
  const date = cleanText(value?.date, 10)
  const samples = value?.samples
  return cohort && date && isCalendarDay(date) && isCount(samples) && samples > 0
    ? { cohort, date, samples }
    : undefined
}

function parseSpeed(value: unknown): ModelOffering['speed'] {
  if (!isRecord(value)) return
  const head = parseMeasurement(value)
  const { firstTokenMs, tokensPerSecond } = value
  // A rate of 0 spoils the measurement instead of counting as very slow.
  return head && isPositive(firstTokenMs) && isPositive(tokensPerSecond)
    ? { ...head, firstTokenMs, tokensPerSecond }
    : undefined
}

function parseQuality(value: unknown): ModelOffering['quality'] {
  if (!isRecord(value)) return
  const head = parseMeasurement(value)
  const { passed } = value
  // Of 3 samples at most 3 can have passed; 4 yields undefined.
  return head && isCount(passed) && passed <= head.samples ? { ...head, passed } : undefined
}

const isOptionalFlag = (value: unknown): value is boolean | undefined =>
  value === undefined || typeof value === 'boolean'

/**
 * Number.isFinite already refuses NaN, the infinities and numeric texts such as "5", so Number()
 * converts nothing and only satisfies the type check.
 */
const isPositive = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0

/** A day that exists: the 30th of February comes back as another one. */
function isCalendarDay(text: string) {
  const time = /^\d{4}-\d\d-\d\d$/.test(text) ? Date.parse(`${text}T00:00:00Z`) : Number.NaN
  // Where 2025-02-30 is parsed as 2025-03-02, the printed day no longer begins with the given
  // text, so it is refused.
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text)
}

/**
 * A false says something and stays; 1 or "true" gives undefined.
 */
const asFlag = (value: unknown) => (typeof value === 'boolean' ? value : undefined)

/** Keeps what is valid; the rest vanishes. */
export function normalizeModelCapabilities(
  input: Partial<Record<keyof ModelCapabilities, unknown>>,
): ModelCapabilities {
  const { protocol, thinkingMode } = input
  // Unlike the plain flags, hidden survives only as true, and a protocol or mode outside the known
  // names becomes undefined.
  return definedFields({
    offering: parseModelOffering(input.offering),
    vision: asFlag(input.vision),
    reasoning: asFlag(input.reasoning),
    protocol: protocol === 'openai' || protocol === 'anthropic' ? protocol : undefined,
    reasoningEffort: asFlag(input.reasoningEffort),
    thinkingMode: thinkingMode === 'adaptive' || thinkingMode === 'budget' ? thinkingMode : undefined,
    hidden: input.hidden === true || undefined,
  })
}
