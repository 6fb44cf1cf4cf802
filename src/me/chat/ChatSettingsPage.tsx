/*
 * Shows the switch for sending with Enter, the one for suggested messages and the number of
 * blocked people. The blocked list opens over this page, which stays mounted, so the page notices
 * when that list closes and has the number fetched again.
 */
import { useState } from 'react'
import { NextSuggestionToggle } from '#agent/suggestions/NextSuggestionToggle.tsx'
import { setEnterSends, useEnterSends } from '#composer/sendMode.ts'
import { useTr } from '#i18n/locale.ts'
import { useBlockedCount } from '#people/contacts/BlockedUsersPage.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import type { MePageProps } from '../pages.ts'
import styles from './ChatSettingsPage.module.css'

/** How chats are written, and who may write to the user. */
export function ChatSettingsPage({ ctl, onOpen, onBack, over }: MePageProps) {
  const tr = useTr()
  const enterSends = useEnterSends()
  const isManaging = over === 'blocked'
  // Remembers the last seen state of the blocked list and how often it has been closed.
  const [managed, setManaged] = useState({ isManaging, times: 0 })
  // Setting state during render makes React render again at once, and the comparison then holds,
  // so it doesn't loop. Opening adds 0 and closing adds 1.
  if (managed.isManaging !== isManaging) {
    setManaged({ isManaging, times: managed.times + Number(!isManaging) })
  }
  // A new number of closings asks for the count again. Undefined reads as loading, null leaves the
  // value empty, and 0 is shown as 0.
  const blocked = useBlockedCount(ctl, managed.times)
  return (
    <CardsPage title={tr('聊天设置')} onBack={onBack}>
      <Section>
        <Card>
          <Row
            icon="send"
            title={tr('回车发送')}
            note={tr(
              enterSends ? '回车发送,Shift+回车换行;输入框旁只留 +' : '回车换行;打字时「+」变成发送钮',
            )}
            control={<Switch checked={enterSends} onChange={setEnterSends} />}
          />
        </Card>
        <p className={styles.note}>{tr('这些设置只存在本机,换台设备要重新设。')}</p>
      </Section>
      <Section>
        <Card>
          <NextSuggestionToggle ctl={ctl} />
        </Card>
      </Section>
      <Section>
        <Card>
          <Row
            icon="ban"
            title={tr('黑名单')}
            value={blocked === undefined ? tr('加载中…') : blocked?.toString()}
            onClick={() => onOpen('blocked')}
          />
        </Card>
      </Section>
    </CardsPage>
  )
}
