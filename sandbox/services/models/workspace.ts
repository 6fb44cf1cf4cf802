/*
 * Answers what concerns the assistant as a whole on one computer: the models it can use, its
 * current one and its welcome. The models come from the relay's table and the computer's own
 * server, the current one from the state that workspace.setModel changes. Onboarding goes from
 * unread to seen, and nothing here turns it back.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import type { Computer } from '../../computer/computer.ts'
import { type Methods, world } from '../../computer/method.ts'
import { oneOf, params } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { hostedModels, offeringOf } from './catalogue.ts'
import { ownProvider } from './config.ts'
import { workspaceModel } from './sessionModels.ts'
import { hostedProvider } from './settings.ts'

const onboarding = stateOf((_: Computer): { version: 1; status: 'unread' | 'seen' } => ({
  version: 1,
  status: 'unread',
}))

/** What belongs to the computer's assistant as a whole. */
export const workspaceMethods: Methods = {
  'workspace.models': (call) => {
    params(call, { world })
    const { providerId, model } = workspaceModel(call.computer)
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
    // Asking does not mark the welcome as seen, so each call while it is unread comes through here
    // again, until workspace.onboarding.seen is called.
    if (state.status === 'unread') assistantOf(call.computer).welcome(locale === 'zh')
    return state
  },

  'workspace.onboarding.seen': (call) => {
    params(call, { messageId: oneOf('workspace-welcome-v1') })
    // Changes the stored state and returns that same object, so the answer shows the new status
    // and a repeated call alters nothing.
    return Object.assign(onboarding(call.computer), { status: 'seen' })
  },
}
