/*
 * Flattens the providers of a configuration into one list of models. A provider without a text as
 * id, or without a usable model name, adds nothing. Settings of a single model win over those of
 * its provider.
 */
import { definedFields } from '../definedFields.ts'
import { fieldsOf, textOf } from '../records.ts'

/** A model of one of a computer's own providers. */
export interface LocalModel {
  providerId: string
  model: string
  thinkingBudgetTokens?: number
  thinkingMode: string
  label: string
  contextLength?: number
}

const count = (value: unknown) => (typeof value === 'number' ? value : undefined)

/** The models behind the providers of a computer's configuration. */
export const readLocalModels = (providers: unknown): LocalModel[] =>
  Array.isArray(providers) ? providers.flatMap(modelsOf) : []

function modelsOf(provider: unknown): LocalModel[] {
  const { id, name, models, defaultModel, modelCapabilities, capabilities } = fieldsOf(provider)
  if (typeof id !== 'string') return []
  // An empty list counts as none, so the default model steps in; the filter below removes it if it
  // is missing.
  const listed = Array.isArray(models) && models.length ? (models as unknown[]) : [defaultModel]
  const names = listed.filter((model) => typeof model === 'string' && model !== '') as string[]
  const general = fieldsOf(capabilities)
  const providerName = textOf(name).trim()
  const contextLength = count(general.maxContextTokens) ?? 0
  return names.map((model) => {
    const own = fieldsOf(fieldsOf(modelCapabilities)[model])
    // A model's own budget of 0 still wins, since ?? passes over undefined only, whereas an empty
    // mode falls through to the next one.
    return definedFields({
      providerId: id,
      model,
      thinkingBudgetTokens: count(own.thinkingBudgetTokens) ?? count(general.thinkingBudgetTokens),
      thinkingMode: textOf(own.thinkingMode) || textOf(general.thinkingMode) || 'budget',
      label: !providerName ? model : names.length > 1 ? `${providerName}·${model}` : providerName,
      contextLength: contextLength > 0 ? contextLength : undefined,
    })
  })
}
