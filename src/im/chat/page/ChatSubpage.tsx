import type { ReactNode } from 'react'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ChatDetailPage } from '#ui/panes/ChatDetailPage.tsx'

interface Props {
  title: string
  /** Buttons at the right end of its header. */
  actions?: ReactNode
  onBack: () => void
  children: ReactNode
}

/** A page over the chat, such as its settings. */
export const ChatSubpage = ({ title, actions, onBack, children }: Props) => (
  <ChatDetailPage title={title}>
    <PageHeader title={title} onBack={onBack} actions={actions} />
    {children}
  </ChatDetailPage>
)
