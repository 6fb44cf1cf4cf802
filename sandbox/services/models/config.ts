/*
 * Answers the calls that read or change a computer's settings. Changes go through changeSettings,
 * directly or by way of changeDefaultModel, which merges them into the stored settings and
 * notifies '__config__' with just the changed fields. Reading joins those settings with the
 * computer's own model server and a view of the relay's models, which is shorter for computers
 * marked as old.
 */
import type { Computer } from '../../computer/computer.ts'
import { type Methods, world } from '../../computer/method.ts'
import { number, oneOf, orNull, params, ShapeError, text } from '../../core/shape.ts'
import { defaultModel, findModel, hostedModels, offeringOf, thinkingModeOf } from './catalogue.ts'
import { changeDefaultModel, changeSettings, hostedProvider, settingsOf } from './settings.ts'

/**
 * Compared exactly, so 1.2 is refused and not rounded to a neighbour. The rate in fresh settings,
 * 1.15, has to stay among them.
 */
const playbackRates = [0.8, 1, 1.15, 1.3, 1.5]

/** A model server that runs on the computer itself. */
export const ownProvider = {
  id: 'workshop',
  name: '自建模型',
  models: ['mill-8b', 'mill-70b'],
  defaultModel: 'mill-8b',
  capabilities: { maxContextTokens: 32_768, thinkingBudgetTokens: 0, thinkingMode: 'budget' },
  modelCapabilities: { 'mill-70b': { thinkingBudgetTokens: 4096, thinkingMode: 'budget' } },
}

export const configMethods: Methods = {
  'config.get': (call) => {
    params(call, { world })
    return { ...settingsOf(call.computer), providers: [ownProvider], _hosted: hostedView(call.computer) }
  },

  'config.setReasoningEffort': (call) => {
    changeSettings(
      call.computer,
      params(call, { reasoningEffort: oneOf('fast', 'standard', 'deep', 'ultra') }),
    )
  },

  'config.setChatModel': (call) => {
    const { chatModel } = params(call, { chatModel: text })
    // An alias passes as well, and is stored and returned as given.
    if (!findModel(chatModel)) throw new ShapeError(`params.chatModel ${chatModel} is in no catalogue`)
    changeSettings(call.computer, { chatModel })
    return chatModel
  },

  'config.setTts': (call) => {
    const settings = params(call, { ttsVoice: orNull(text), ttsPlaybackRate: number, world })
    if (!playbackRates.includes(settings.ttsPlaybackRate))
      throw new ShapeError('params.ttsPlaybackRate is not offered')
    // Picks out the two fields because world was parsed along with them and would otherwise land
    // in the settings and their notification.
    const { ttsVoice, ttsPlaybackRate } = settings
    changeSettings(call.computer, { ttsVoice, ttsPlaybackRate })
  },

  'permission.set': (call) => {
    // The settings know no other mode than this one, so a valid call leaves nothing to store.
    params(call, { mode: oneOf('global-auto'), world })
    return { ok: true }
  },

  'model.set': (call) => {
    const { model } = params(call, { model: text })
    changeDefaultModel(call.computer, hostedProvider, model)
  },
}

/** The relay's models as the computer saw them last. */
const hostedView = (computer: Computer) => ({
  models: hostedModels.map((model) => ({
    id: model.id,
    label: model.label,
    creditsPerToken: model.creditsPerToken,
    contextLength: model.contextLength,
    group: model.group,
    vision: model.vision,
    reasoning: model.reasoning,
    ...(model.recommended && { recommended: true }),
    ...(!computer.old && { offering: offeringOf(model), thinkingMode: thinkingModeOf(model) }),
  })),
  ...(!computer.old && { offeringCatalogVersion: 1 }),
  serverDefaultModel: defaultModel,
  balance: computer.account.credits,
})
