/*
 * Offers reporting, blocking, unblocking and deleting a friend for one profile. The actions come
 * from useFriendActions and answer whether they were done; that decides whether the parent hears
 * onGone, after blocking or deleting, or onChanged, after unblocking. The report sheet lies in a
 * layer of its own and may carry the open group chat along.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ReportSheet } from '#people/reports/ReportSheet.tsx'
import { sameAccount } from '#shared/account/names.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'
import type { ImProfile } from './profile.ts'
import { useFriendActions } from './useFriendActions.ts'

interface Props {
  profile: ImProfile
  /** Something about them has changed. */
  onChanged: () => Promise<void>
  /** They are gone from the user's people. */
  onGone: () => void
}

/** Ways to keep somebody at a distance. */
export function SafetyCard({ profile, onChanged, onGone }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { blocked, friendship, username } = profile
  const { onBlock, onDeleteFriend, onUnblock } = useFriendActions(username)
  const [isUnblocking, setIsUnblocking] = useState(false)
  const reporting = useOver()
  const conv = useStore(messaging.openChat, ({ conv }) => conv)
  // True only if the open chat is a group whose loaded members include this person. While the
  // group's info is missing this is undefined, and the report then names no chat.
  const isMet =
    conv !== undefined &&
    isGroupChat(conv) &&
    messaging.groups
      .of(conv)
      .snapshot()
      .info?.members.some((member) => sameAccount(member.username, username))
  // The row stays disabled until onChanged has finished too, so the old state can't be tapped
  // again during the reload. After a failed unblock nothing is reloaded and the row can be used
  // once more.
  const letIn = async () => {
    setIsUnblocking(true)
    if (await onUnblock()) await onChanged()
    setIsUnblocking(false)
  }
  // Wraps an action for a click: a declined question or a failed request both answer false, and
  // then the page stays.
  const away = (action: () => Promise<boolean>) => async () => {
    if (await action()) onGone()
  }
  return (
    <Card>
      <Row icon="flag" title={tr('举报')} leads="nowhere" onClick={() => reporting.open(true)} />
      {blocked ? (
        <Row
          icon="ban"
          title={tr(isUnblocking ? '处理中…' : '解除拉黑')}
          leads="nowhere"
          disabled={isUnblocking}
          onClick={() => void letIn()}
        />
      ) : (
        <Row danger icon="ban" title={tr('拉黑')} leads="nowhere" onClick={away(onBlock)} />
      )}
      {friendship === 'accepted' && (
        <Row danger icon="userMinus" title={tr('删除好友')} leads="nowhere" onClick={away(onDeleteFriend)} />
      )}
      <Opened over={reporting}>
        {(_, close) => (
          <ReportSheet
            ctl={ctl}
            target={{ kind: 'user', username, ...(isMet && { conv }) }}
            onClose={close}
          />
        )}
      </Opened>
    </Card>
  )
}
