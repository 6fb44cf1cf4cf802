/*
 * Lists the models and voices that a signed-in account can pick from, and answers requests for
 * speech with silence. The model rows are built from `hostedModels` with the field names of the
 * wire format, leaving out optional marks that aren't set, and one embedding model is added by
 * hand.
 */
import { defaultModel, hostedModels, offeringOf } from '../models.ts'
import { object, oneOf, optional, text } from '../shape.ts'
import { Decline, type Endpoints, signedIn } from './endpoint.ts'
import { silentMp3 } from './silentMp3.ts'

const voices = [
  { id: 'sandbox-lan', name: '岚', recommended: true },
  { id: 'sandbox-he', name: '和' },
  { id: 'sandbox-wren', name: 'Wren' },
]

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
        thinking_mode: 'adaptive',
        ...(model.aliases && { aliases: model.aliases }),
        ...(model.recommended && { recommended: true }),
        ...(model.popular && { popular: true }),
        ...(model.initialPick && { initial_pick: true }),
      })),
      { id: 'jade-embed', label: '玉衡 Embed', credits_per_token: 0.0001, kind: 'embedding' },
    ],
    default_model: defaultModel,
    voice_call: { video: false, vesso_extra_voices: [], seed_video_voices: [] },
  })),

  'GET /v1/audio/voices': signedIn({}, () => voices),

  'POST /v1/audio/speech': signedIn(
    { body: object({ text, voice: optional(text), format: oneOf('mp3') }) },
    ({ account, body, say }) => {
      // Credits only have to be above zero; this endpoint takes none away.
      if (account.credits <= 0) throw new Decline(402, say('积分不足，请充值后再试', 'Not enough credits'))
      if (body.voice && !voices.some(({ id }) => id === body.voice))
        throw new Decline(400, say('没有这个音色', 'No such voice'), 'voice_unknown')
      // Each UTF-16 unit of the text counts for 180 ms: 10 of them make 1800 ms, which `silentMp3`
      // rounds up to 69 frames, or 7176 bytes.
      return { audio: silentMp3(body.text.length * 180).toString('base64') }
    },
  ),
}
