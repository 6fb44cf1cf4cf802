/*
 * Shows a status line once the conversation's colleague has moved, with a button that leads to the
 * new computer. The button either hands the colleague to onOpen or, if that computer is offline,
 * puts a message on the screen through the chat's notices.
 */
import { useTr } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './ColleagueMovedBanner.module.css'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  /** Opens the conversation where the colleague is now. */
  onOpen: (colleague: AiColleague) => void
}

/** The AI colleague works on another computer now, so nobody answers here. */
export function ColleagueMovedBanner({ ctl, chat, onOpen }: Props) {
  const tr = useTr()
  const { moved } = useStore(chat.colleague)
  if (!moved) return null
  const open = () => {
    // Looked up at the tap and not while rendering, so it goes by the hosts as they are then. The
    // new computer may be in either list, and being listed isn't enough: it must be online.
    const isOnline = [...ctl.hosts, ...ctl.moduleHosts].some(
      ({ device, online }) => device === moved.hostId && online,
    )
    if (isOnline) onOpen(moved)
    else chat.notices.screen(tr('目标电脑不在线，请等它上线后再打开。'))
  }
  return (
    <div ref={tellNews} role="status" className={styles.moved}>
      {tr('这位同事已迁移，请打开新电脑上的会话继续。')}
      <Button size="small" onClick={open}>
        {tr('打开新电脑上的会话')}
      </Button>
    </div>
  )
}
