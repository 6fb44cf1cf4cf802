import type { Computer } from '../../computer/computer.ts'
import { stateOf } from '../../core/stateOf.ts'
import { defaultModel } from './catalogue.ts'

/** The settings that a computer tells about itself, and announces when they change. */
export interface Settings {
  defaultPermissionMode: 'global-auto'
  reasoningEffort: 'fast' | 'standard' | 'deep' | 'ultra'
  chatModel: string
  /** None means the default voice. */
  ttsVoice?: string | null
  ttsPlaybackRate: number
  defaultProviderId: string
  /** The default among the relay's models. */
  hostedModel?: string
  /** The default among the computer's own models. */
  defaultModel?: string
}

export const hostedProvider = 'pemberlo-official'

export const settingsOf = stateOf(
  (_: Computer): Settings => ({
    defaultPermissionMode: 'global-auto',
    reasoningEffort: 'standard',
    chatModel: defaultModel,
    ttsPlaybackRate: 1.15,
    defaultProviderId: hostedProvider,
    hostedModel: defaultModel,
  }),
)

export function changeSettings(computer: Computer, changes: Partial<Settings>) {
  Object.assign(settingsOf(computer), changes)
  computer.notify('__config__', changes)
}

/** Makes a model the one that new sessions get. */
export const changeDefaultModel = (computer: Computer, providerId: string, model: string) =>
  changeSettings(computer, {
    defaultProviderId: providerId,
    ...(providerId === hostedProvider
      ? { hostedModel: model }
      : { hostedModel: undefined, defaultModel: model }),
  })
