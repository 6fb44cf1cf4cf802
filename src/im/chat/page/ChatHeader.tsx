import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation } from '../ChatContext.ts'

export function ChatHeader({ closes }: { closes: boolean }) {
  const { places } = useIm()
  const title = useChatTitle(useConv(), useConversation())
  return <PageHeader title={title} closes={closes} onBack={places.closeChat} />
}
