import { type ReactNode, useContext, useEffect } from 'react'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { PaneActiveContext, useBackHandlerBelowPages } from '#ui/layers/back.ts'
import { AgentChatScreen } from '../chat/AgentChatScreen.tsx'
import { sessionViews } from '../mirror/SessionViews.ts'

interface Props {
  ctl: MultiNodeController
  /** The computer on which the colleague works. */
  host: string
  /** Their conversation. */
  id: string
  onBack: () => void
  /** They have moved: their conversation goes on elsewhere. */
  onOpenColleague: (colleague: AiColleague) => void
  /** What there is to say of where the conversation is. */
  notice?: ReactNode
  isThere?: (session: string, host: string) => Promise<boolean>
}

/** The conversation with an AI colleague. */
export function ColleagueChat({ ctl, host, id, onBack, onOpenColleague, notice, isThere }: Props) {
  const shown = useContext(PaneActiveContext)
  useEffect(() => {
    sessionViews.markSessionViewed(id)
    return () => sessionViews.markSessionLeft(id)
  }, [id])
  useBackHandlerBelowPages(true, () => {
    onBack()
    return true
  })
  return (
    <AgentChatScreen
      ctl={ctl}
      host={host}
      id={id}
      paused={!shown}
      onBack={onBack}
      onOpenColleague={onOpenColleague}
      connectionNotice={notice}
      isThere={isThere}
    />
  )
}
