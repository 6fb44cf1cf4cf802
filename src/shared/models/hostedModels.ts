import type { ModelCapabilities } from './offerings.ts'

/** The provider of all hosted models. */
export const officialProviderId = 'pemberlo-official'

/** A model that the account may use for its credits. */
export interface HostedModel extends ModelCapabilities {
  id: string
  label: string
  creditsPerToken?: number
  contextLength?: number
  /** The tier as the relay names it. */
  group?: string
  recommended?: boolean
  popular?: true
  initialPick?: true
  aliases?: string[]
}

/** A model with what screens show of it. */
export interface ModelPick {
  providerId: string
  model: string
  label: string
  /** Hosted, not one of a computer's own. */
  official: boolean
  contextLength?: number
}

/** The model's other names: trimmed, each once, without its id. */
export function normalizeModelAliases(aliases: unknown, id: string): string[] | undefined {
  if (!Array.isArray(aliases)) return
  const names = (aliases as unknown[]).filter((name) => typeof name === 'string').map((name) => name.trim())
  const kept = [...new Set(names)].filter((name) => name && name !== id)
  return kept.length ? kept : undefined
}

type Named = Pick<HostedModel, 'id' | 'label' | 'aliases'>

export function findModel<Model extends Named>(
  models: readonly Model[],
  idOrAlias: string | undefined,
): Model | undefined {
  if (!idOrAlias) return
  return (
    models.find(({ id }) => id === idOrAlias) ?? models.find(({ aliases }) => aliases?.includes(idOrAlias))
  )
}

export function modelLabel(models: readonly Named[], idOrAlias: string | undefined): string | undefined {
  const model = findModel(models, idOrAlias)
  return model && (model.label.trim() || model.id)
}
