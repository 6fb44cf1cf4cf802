import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { chooseChatModel } from '#shared/models/chatModel.ts'
import { findModel } from '#shared/models/hostedModels.ts'

type Catalogue = Pick<
  MultiNodeController,
  'accountHostedModels' | 'chatModel' | 'hostedModels' | 'hostedServerDefault' | 'hostedWithheld'
>

export const topChatModels = ({ accountHostedModels, hostedModels }: Catalogue) =>
  accountHostedModels.length > 0 ? accountHostedModels : hostedModels

/** The id of the model that answers, given the one that the user has chosen; empty as long as there is none. */
export function chosenTopChatModel(ctl: Catalogue, chosen?: string): string {
  const models = topChatModels(ctl)
  const wanted = chosen || ctl.chatModel
  return (
    findModel(models, wanted)?.id ??
    chooseChatModel(wanted, models, ctl.hostedServerDefault, ctl.hostedWithheld)
  )
}
