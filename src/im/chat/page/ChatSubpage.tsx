import { type ReactNode, useRef } from 'react'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ChatDetailPage, type DetailPageHandle, popDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisit } from '../ChatContext.ts'
import { useLeave } from './useLeave.ts'

interface Props {
  title: string
  /** Buttons at the right end of its header. */
  actions?: ReactNode
  onClose: () => void
  children: ReactNode
}

/** A page over the chat, such as its settings. While the chat is searched it stays out of sight. */
export function ChatSubpage({ title, actions, onClose, children }: Props) {
  const { layers } = useVisit()
  const isAside = useStore(layers, ({ open }) => open.some(({ kind }) => kind === 'search'))
  const page = useRef<DetailPageHandle>(null)
  const leave = () => popDetailPage(page, onClose)
  useLeave(!isAside, leave)
  return (
    <div hidden={isAside}>
      <ChatDetailPage ref={page} title={title}>
        <PageHeader title={title} onBack={leave} actions={actions} />
        {children}
      </ChatDetailPage>
    </div>
  )
}
