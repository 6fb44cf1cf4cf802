/*
 * Gathers what the model picker needs from the controller, the conversation and the balance, and
 * turns its choices into calls on them. The current model decides what else is offered: an
 * adaptive one locks the thinking switch on, and one without reasoning effort gets a text that
 * says so.
 */
import { useEffect } from 'react'
import { useBalance } from '#account/credits/useBalance.ts'
import { ModelPickerSheet } from '#hosts/models/ModelPickerSheet.tsx'
import { noReasoningEffort } from '#hosts/models/modelCards.ts'
import { recentModelsKey } from '#hosts/models/recentModels.ts'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { findModel } from '#shared/models/hostedModels.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  /** Whose assistant it is. */
  hostName: string
  close: Close
}

/** The model with which the assistant answers from the next message on. */
export function ModelSheet({ ctl, chat, hostName, close }: Props) {
  const tr = useTr()
  const { host, world, isPhone } = chat.binding
  const { phoneThinking } = chat
  // It is undefined while the setting isn't known; the switch is then left out unless the model is
  // adaptive.
  const { on: thinks } = useStore(phoneThinking)
  // The void makes the effect return undefined, since React would take any other result for a
  // cleanup function.
  useEffect(() => void (isPhone && phoneThinking.load()), [isPhone, phoneThinking])
  const { options, currentKey, ghost, title, scope } = useController(ctl, () =>
    chat.models.describe(hostName),
  )
  // Recent models are kept by host and world, so each such pair has its own list.
  const recentScope = useController(ctl, () => recentModelsKey(ctl, host, world))
  const balance = useBalance(ctl)
  const { hostedModels, reasoningEffort } = useController(ctl, settingsOf)
  // Nothing is found when the current key belongs to no hosted model. It then counts as not
  // adaptive, and no text about unsupported effort appears.
  const current = findModel(hostedModels, currentKey)
  const isAdaptive = current?.thinkingMode === 'adaptive'
  const adaptiveNote = tr(
    '自适应模式始终开启，最低标准，不可关闭；模型按任务决定是否思考，简单问题可能直接回答',
  )
  // Effort is left out in a workspace, and thinking anywhere but on a phone. For an adaptive model
  // the switch shows on and locked, even if the stored setting is false.
  return (
    <ModelPickerSheet
      items={options}
      currentKey={currentKey}
      ghost={ghost}
      balance={hostedModels.length > 0 ? balance : undefined}
      flatTitle={title}
      recentScope={recentScope}
      effort={
        world === 'workspace'
          ? undefined
          : {
              adaptive: isAdaptive,
              value: reasoningEffort,
              // The controller reports failure by a falsy result, which is told to the user in a
              // toast.
              onChange: async (effort) => {
                if (!(await ctl.setReasoningEffort(effort))) showToast(tr('保存失败'))
              },
              unsupported:
                current && noReasoningEffort(current)
                  ? fillPlaceholders(tr('{name} 不支持调档'), { name: current.label })
                  : undefined,
            }
      }
      thinking={
        isPhone && (isAdaptive || thinks !== undefined)
          ? { locked: isAdaptive, on: isAdaptive || thinks === true, onChange: phoneThinking.set }
          : undefined
      }
      hint={isAdaptive ? `${scope} · ${adaptiveNote}` : scope}
      onPick={(key) => {
        // The sheet closes without waiting for the change of model; the result of chooseModel
        // still goes back to the picker.
        close()
        return chat.models.chooseModel(key)
      }}
      onClose={close}
    />
  )
}

/**
 * Standing outside the component, it is the same function on every render. It may come after its
 * use because it is read only when the component renders.
 */
const settingsOf = ({ hostedModels, reasoningEffort }: MultiNodeController) => ({
  hostedModels,
  reasoningEffort,
})
