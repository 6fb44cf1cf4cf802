/*
 * Shows the settings of a chat with one person: who it is, search, mute, pin, reading aloud and
 * the background. Mute and pin go through `messaging.chats`, and their rows show what the
 * conversation's row says, so the switches keep no state here. The background comes from its own
 * hook and is chosen in a sheet over the page. What goes wrong with any of these three is told in
 * the same notices.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver, usePersonMarks } from '#people/contacts/useContacts.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { AutoReadSwitchRow } from '#voice/speech/AutoReadControls.tsx'
import { ChatFace } from '../../ChatFace.tsx'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import { ChatSubpage } from '../page/ChatSubpage.tsx'
import { useOpenPerson } from '../page/useOpenPerson.ts'
import { BackgroundSheet } from './BackgroundSheet.tsx'
import styles from './ChatInfoPage.module.css'
import { useChatBackground } from './useChatBackground.ts'

/** What can be set for the chat with one person. */
export function ChatInfoPage({ onBack }: ChatPageProps<'info'>) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { layers } = useVisit()
  const conv = useConv()
  const row = useConversation()
  const title = useChatTitle(conv, row)
  // The setter answers whether the choice could be kept, which the sheet's handler below relies
  // on.
  const [background, chooseBackground] = useChatBackground()
  const choosing = useOver()
  const peer = directPeer(conv, row)
  // May be missing; the row with the face is then drawn without a click or tooltip.
  const openPerson = useOpenPerson(peer)
  const isBot = usePersonMarks(ctl)(peer, { flag: row?.peerBot }) === 'bot'
  const { subtitleOf } = useContactNameResolver(ctl)
  // Both setters resolve to an error text or to nothing, so one handler serves both and stays
  // silent on success.
  const tell = (error: string | undefined) => error && messaging.notice.showImNotice(error)
  // Shared by the clickable and the plain form of the first row, so that they look alike. For a
  // bot `note` is false and no subtitle is handed over.
  const look = {
    leading: <ChatFace conv={conv} row={row} title={title} />,
    title,
    note: !isBot && subtitleOf(peer),
  }
  // Search, mute and pin need the conversation's row and are left out until there is one; reading
  // aloud and the background don't depend on it.
  return (
    <ChatSubpage title={tr('聊天信息')} onBack={onBack}>
      <div className={styles.content}>
        <Card>
          {openPerson ? <Row {...look} tooltip={tr('查看资料')} onClick={openPerson} /> : <Row {...look} />}
        </Card>
        {row && (
          <Card>
            <Row icon="search" title={tr('查找聊天记录')} onClick={() => layers.show({ kind: 'search' })} />
          </Card>
        )}
        <Card>
          {row && (
            <>
              <Row
                title={tr('消息免打扰')}
                control={
                  <Switch
                    checked={row.muted}
                    onChange={(muted) => void messaging.chats.setMuted(conv, muted).then(tell)}
                  />
                }
              />
              <Row
                title={tr('置顶聊天')}
                control={
                  <Switch
                    checked={row.pinned}
                    onChange={(pinned) => void messaging.chats.setPinned(conv, pinned).then(tell)}
                  />
                }
              />
            </>
          )}
          <AutoReadSwitchRow scope="im" />
        </Card>
        <Card>
          <Row
            title={tr('设置当前聊天背景')}
            value={tr(background ? '已设置' : '未设置')}
            onClick={() => choosing.open(true)}
          />
        </Card>
      </div>
      <Opened over={choosing}>
        {(_, close) => (
          <BackgroundSheet
            chosen={background}
            onChoose={(next) => {
              // The sheet calls `onClose` right after this whatever the answer, so a failure has
              // to be told in the notices, not in the sheet.
              if (!chooseBackground(next))
                messaging.notice.showImNotice(tr('这张背景图没存下，换一张小一点的'))
            }}
            onClose={close}
          />
        )}
      </Opened>
    </ChatSubpage>
  )
}
