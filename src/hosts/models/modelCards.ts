import { definedFields } from '#shared/definedFields.ts'
import type { HostedModel } from '#shared/models/hostedModels.ts'
import type { ModelCapabilities, ModelOffering } from '#shared/models/offerings.ts'

/** A model that can be chosen. */
export interface ModelCard {
  /** What the caller gets when it is chosen; another one for each card. */
  key: string
  /** The id of the model or of the way to it, where the key is something else. */
  id?: string
  label: string
  group?: string
  /** A second line. */
  sub?: string
  /** What a search finds it by besides. */
  searchExtra?: string
  /** Which model it is, and who serves it. */
  offering?: ModelOffering
  /** It costs credits, or none: either is shown. */
  priced?: boolean
  creditsPerToken?: number
  contextLength?: number
  vision?: true
  noThink?: true
  noEffort?: true
  recommended?: true
  popular?: true
  /** Not for everybody. */
  hidden?: true
}

/** Whether the model always works with the same effort. */
export const noReasoningEffort = ({
  protocol,
  reasoningEffort,
}: Pick<ModelCapabilities, 'protocol' | 'reasoningEffort'>) =>
  protocol === 'openai' && reasoningEffort === false

const onlyTrue = (flag: boolean | undefined) => (flag === true ? true : undefined)

export function toModelCard(model: HostedModel): ModelCard {
  const noThink = model.reasoning === false
  return definedFields({
    key: model.id,
    label: model.label,
    group: model.group,
    offering: model.offering,
    priced: true,
    creditsPerToken: model.creditsPerToken,
    contextLength: model.contextLength,
    vision: onlyTrue(model.vision),
    noThink: onlyTrue(noThink),
    noEffort: onlyTrue(!noThink && noReasoningEffort(model)),
    recommended: onlyTrue(model.recommended),
    popular: onlyTrue(model.popular),
    hidden: onlyTrue(model.hidden),
  })
}
