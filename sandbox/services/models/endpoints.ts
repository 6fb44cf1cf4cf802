/*
 * Lists the hosted models for signed-in callers in snake_case, leaving out optional marks that are
 * unset, together with the default model and the voices for calls.
 */
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { callVoices } from '../calls/voices.ts'
import { defaultModel, hostedModels, offeringOf, thinkingModeOf } from './catalogue.ts'

/**
 * The embedding entry stands only in this answer: hostedModels lacks it, so findModel does not
 * know it and config.setChatModel refuses it.
 */
export const modelEndpoints: Endpoints = {
  'GET /v1/models': signedIn({}, () => ({
    data: [
      ...hostedModels.map((model) => ({
        id: model.id,
        label: model.label,
        credits_per_token: model.creditsPerToken,
        context_length: model.contextLength,
        group: model.group,
        offering: offeringOf(model),
        vision: model.vision,
        reasoning: model.reasoning,
        protocol: 'openai',
        reasoning_effort: model.reasoning,
        thinking_mode: thinkingModeOf(model),
        ...(model.aliases && { aliases: model.aliases }),
        ...(model.recommended && { recommended: true }),
        ...(model.popular && { popular: true }),
        ...(model.initialPick && { initial_pick: true }),
      })),
      { id: 'jade-embed', label: '玉衡 Embed', credits_per_token: 0.0001, kind: 'embedding' },
    ],
    default_model: defaultModel,
    voice_call: callVoices,
  })),
}
