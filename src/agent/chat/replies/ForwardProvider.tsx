/*
 * Gives everything below it a function that opens the forward sheet. The content handed to that
 * function is completed with its origin, the folder and a way to look up a file's edition, and the
 * whole travels as the payload of the opened layer to the sheet.
 */
import type { ReactNode } from 'react'
import { ForwardContext } from '#agent/render/contexts.ts'
import type { ForwardPayload } from '#forward/content/payload.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { editionOf } from '../hostMedia/editionOf.ts'

const ForwardSheet = onDemand(async () => (await import('#forward/content/ForwardSheet.tsx')).ForwardSheet)

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  hostName: string
  children: ReactNode
}

/** Lets the user send messages of the conversation on to others. */
export function ForwardProvider({ ctl, chat, hostName, children }: Props) {
  const tr = useTr()
  const forwarding = useOver<ForwardPayload>()
  const { host, world } = chat.binding
  // Worked out when something is forwarded, so it uses the record of that moment. The colleague's
  // name comes first, then the computer's name in the 'workspace' world, then a general label; an
  // empty name falls through to the next.
  const originOf = () => {
    const { colleague } = chat.transcript.snapshot().record ?? {}
    return colleague?.name || (world === 'workspace' && hostName) || tr('代码助理')
  }
  return (
    <ForwardContext
      value={(content) =>
        forwarding.open({
          ...content,
          origin: originOf(),
          folder: chat.cwd,
          // Bound to this conversation here, so whoever holds the payload needs only a path.
          editionOf: (path) => editionOf(chat, path),
        })
      }
    >
      {children}
      <Opened over={forwarding}>
        {(payload, close) => <ForwardSheet ctl={ctl} host={host} payload={payload} onClose={close} />}
      </Opened>
    </ForwardContext>
  )
}
