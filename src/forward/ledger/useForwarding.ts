import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Forwarding } from './Forwarding.ts'

/** What the open sheet sends on. A question that it has left closes with it. */
export function useForwarding(ctl: MultiNodeController) {
  const tr = useTr()
  const confirm = useConfirm()
  const askToRecover = (bodyChanged: boolean) =>
    confirm({
      message: bodyChanged
        ? tr('上次转发尚未全部确认，且本次内容已变化。请先核对对话，确认后才会作为新转发发送。')
        : tr('上次转发尚未全部确认。继续将确认原请求且不重复发送；如需再次转发，可确认后重新操作。'),
      confirmText: tr('继续'),
    })
  return useState(() => new Forwarding(messagingFor(ctl).signIn, askToRecover))[0]
}
