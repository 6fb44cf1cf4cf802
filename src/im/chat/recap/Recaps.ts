import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import { messagingFor } from '../../data/Messaging.ts'
import { type AiRecap, type AiRecapResult, requestAiRecap } from './requestAiRecap.ts'

interface UnreadStretch {
  conv: string
  /** The first unread message. */
  seq: number
  /** How the chat is called. */
  title: string
}

interface RecapsView {
  /** The chat that is being summed up. */
  busy: string | undefined
  card: (AiRecap & { conv: string }) | undefined
}

interface Parts {
  request: (conv: string, sinceSeq: number) => Promise<AiRecapResult>
  openChat: () => string | undefined
  isCurrent: () => boolean
  tell: (text: string) => void
}

/** Sums up what the user has missed, one chat at a time. The result waits in the chat for which it was wanted. */
export class Recaps extends Store<RecapsView> {
  constructor(private readonly parts: Parts) {
    super({ busy: undefined, card: undefined })
  }

  runAiRecap = async ({ conv, seq, title }: UnreadStretch) => {
    if (this.snapshot().busy !== undefined) return
    const { isCurrent, openChat, request, tell } = this.parts
    this.change({ busy: conv })
    const result = await request(conv, seq - 1)
    this.change({ busy: undefined })
    if (!isCurrent()) return
    if ('error' in result) tell(openChat() === conv || !title ? result.error : `${title}: ${result.error}`)
    else if ('text' in result) this.change({ card: { conv, ...result } })
  }

  close = () => this.change({ card: undefined })
}

export const recapsFor = perSignIn((ctl: MultiNodeController) => {
  const { notice, openChat, signIn } = messagingFor(ctl)
  return new Recaps({
    request: (conv, sinceSeq) => requestAiRecap(() => ctl.httpAuth(), conv, sinceSeq),
    openChat: () => openChat.snapshot().conv,
    isCurrent: signIn.isCurrent,
    tell: notice.showImNotice,
  })
})
