/*
 * Turns a chosen model id into the button's text. Hosted models are searched first, then the
 * withheld ones; an id found in neither is shown bare, and an empty one gives way to a prompt to
 * choose.
 */
import { findModel, type HostedModel } from '#shared/models/hostedModels.ts'
import { findProviderModel, type WithheldModels } from '#shared/models/withheldModels.ts'
import type { Translate } from '#shared/text/translate.ts'

interface Catalogue {
  hosted: readonly HostedModel[]
  withheld?: WithheldModels
}

/** A chosen model on the button that opens the choice. */
export function modelButtonLabel({ hosted, withheld }: Catalogue, modelId: string, tr: Translate) {
  const model = findModel(hosted, modelId)
  if (model?.offering) return `${model.offering.modelName} · ${model.offering.providerName}`
  if (model) return model.label
  const known = findProviderModel(withheld, modelId)
  if (known) return `${known.label} · ${tr('大陆不提供')}`
  return modelId || tr('选择模型')
}
