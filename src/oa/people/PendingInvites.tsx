/*
 * Lists the open invitations for admins, who can withdraw them or open the sheet for a new one.
 * The invitations and the role come from the organisation's store, the busy state from the desk,
 * which also runs the withdrawal. Others see just the closing line, which depends on whether there
 * are invitations.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import { isOaAdmin } from '#shared/office/members.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../Organisation.ts'
import type { MemberDesk } from './MemberDesk.ts'
import { memberOps } from './memberOps.ts'
import styles from './people.module.css'

interface Props {
  organisation: Organisation
  desk: MemberDesk
  say: (text: string) => void
}

/** Who was asked to join and hasn't answered. */
export function PendingInvites({ organisation, desk, say }: Props) {
  const tr = useTr()
  // Busy belongs to the desk and not to one row: while it is set, the buttons of the rows and the
  // one for inviting are disabled together.
  const { busy } = useStore(desk)
  const { invites, myRole } = useStore(organisation)
  const isAdmin = isOaAdmin(myRole)
  // The success text is handed over as a callback, because the outcome isn't known here. A refused
  // withdrawal tells the error instead.
  const withdraw = (username: string) =>
    desk.runMemberOp(memberOps(organisation.path).withdrawInvite(username), () => say(tr('已撤回邀请')))
  return (
    <>
      {isAdmin &&
        invites.map(({ invitedBy, username }) => (
          <PersonRow
            key={username}
            face={<Avatar name={username} size={40} />}
            name={username}
            note={fillPlaceholders(tr('由 {who} 邀请'), { who: invitedBy })}
            actions={
              // The next one moves up once this one is gone.
              <Button
                ref={ignoreEarlyTaps}
                size="small"
                aria-description={username}
                disabled={busy}
                onClick={() => void withdraw(username)}
              >
                {tr('撤回')}
              </Button>
            }
          />
        ))}
      <p className={styles.end}>{tr(invites.length > 0 ? '对方接受后才会加入企业' : '暂无待接受邀请')}</p>
      {isAdmin && (
        <div className={styles.more}>
          <Button wide disabled={busy} onClick={() => desk.sheet.open({ kind: 'invite' })}>
            {tr('邀请成员')}
          </Button>
        </div>
      )}
    </>
  )
}
