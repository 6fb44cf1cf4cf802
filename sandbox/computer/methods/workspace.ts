/*
 * Answers the app's questions about the assistant's models, its settings and its onboarding. The
 * model handlers take the current choice from `workspaceModel`, so the list and the configuration
 * agree on it. The onboarding handlers share one small state per computer: reading it while unread
 * triggers the welcome, and the "seen" call ends that.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { hostedModels, offeringOf } from '../../models.ts'
import { oneOf, params } from '../../shape.ts'
import type { Computer } from '../computer.ts'
import type { Methods } from '../method.ts'
import { workspaceModel } from '../sessionModels.ts'
import { hostedProvider } from '../settings.ts'
import { ownProvider } from './config.ts'
import { world } from './system.ts'

const onboarding = (computer: Computer) =>
  computer.area<{ version: 1; status: 'unread' | 'seen' }>('onboarding', () => ({
    version: 1,
    status: 'unread',
  }))

/** What belongs to the computer's assistant as a whole. */
export const workspaceMethods: Methods = {
  'workspace.models': (call) => {
    params(call, { world })
    const { providerId, model } = workspaceModel(call.computer)
    // Hosted models come first, then the computer's own. The flags `recommended` and `popular` are
    // left out when not set, since spreading a falsy value adds no key.
    return {
      models: [
        ...hostedModels.map((hosted) => ({
          providerId: hostedProvider,
          model: hosted.id,
          label: hosted.label,
          offering: offeringOf(hosted),
          ...(hosted.recommended && { recommended: true }),
          ...(hosted.popular && { popular: true }),
        })),
        ...ownProvider.models.map((own) => ({
          providerId: ownProvider.id,
          model: own,
          label: `${ownProvider.name}·${own}`,
        })),
      ],
      loggedIn: true,
      offeringCatalogVersion: 1,
      current: { providerId, model },
    }
  },

  'workspace.config.get': (call) => {
    params(call, { world })
    const { providerId, model } = workspaceModel(call.computer)
    return { providerId, model, reasoningBudget: 4096 }
  },

  'workspace.onboarding.get': (call) => {
    const { locale } = params(call, { locale: oneOf('zh', 'en') })
    const state = onboarding(call.computer)
    // Reading leaves the status alone, so this runs on each read until `workspace.onboarding.seen`
    // is called.
    if (state.status === 'unread') assistantOf(call.computer).welcome(locale === 'zh')
    return state
  },

  'workspace.onboarding.seen': (call) => {
    params(call, { messageId: oneOf('workspace-welcome-v1') })
    // Changes the state object in place; `version` stays.
    return Object.assign(onboarding(call.computer), { status: 'seen' })
  },
}
