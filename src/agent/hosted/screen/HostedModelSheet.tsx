/*
 * Lets the user pick the model for this chat from those the controller offers. The chat store
 * holds the choice, and the controller is needed to turn it into the model that really applies,
 * which is the one marked as current. Recent picks are kept per account, so without a known
 * account they get no scope.
 */
import { knownAccount } from '#account/knownAccount.ts'
import { ModelPickerSheet } from '#hosts/models/ModelPickerSheet.tsx'
import { toModelCard } from '#hosts/models/modelCards.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { chosenTopChatModel, topChatModels } from '../chosenTopChatModel.ts'
import type { HostedChat } from '../HostedChat.ts'
import { recentTopChatModelsKey } from '../storedKeys.ts'

interface Props {
  ctl: MultiNodeController
  chat: HostedChat
  close: Close
}

/** The model that answers from the next message on. */
export function HostedModelSheet({ ctl, chat, close }: Props) {
  const tr = useTr()
  const chosen = useStore(chat, ({ model }) => model)
  const models = useController(ctl, topChatModels)
  const current = useController(ctl, () => chosenTopChatModel(ctl, chosen))
  const account = useController(ctl, knownAccount)
  return (
    <ModelPickerSheet
      items={models.map(toModelCard)}
      currentKey={current}
      hint={tr('纯聊天')}
      recentScope={account ? recentTopChatModelsKey(account) : undefined}
      onPick={(id) => {
        // The sheet closes before the choice is made. The model is then read back from the store,
        // so the picker hears true only if the chat has really taken this id.
        close()
        chat.chooseModel(id)
        return chat.snapshot().model === id
      }}
      onClose={close}
    />
  )
}
