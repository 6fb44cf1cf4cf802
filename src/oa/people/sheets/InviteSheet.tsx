/*
 * Asks for a user name and sends an invitation through desk.runMemberOp. The typed text lives in
 * the desk's store, so it doesn't depend on this component staying mounted.
 */
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { memberOps } from '../memberOps.ts'
import { EntrySheet } from './EntrySheet.tsx'
import type { SheetProps } from './MemberSheets.tsx'

/** Asks somebody to join, by their user name. */
export function InviteSheet({ organisation, desk, close, say }: SheetProps) {
  const tr = useTr()
  const { busy, invitee } = useStore(desk)
  const invite = (name: string) =>
    desk.runMemberOp(memberOps(organisation.path).invite(name), ({ already }) => {
      // No local state is thrown away with the sheet, so the field is emptied here; otherwise the
      // old name would still stand there for the next invitation.
      desk.type({ invitee: '' })
      say(tr(already === true ? '对方已经是企业成员' : '已发出邀请 —— 等对方接受'))
    })
  return (
    <EntrySheet
      title={tr('邀请成员')}
      label={tr('对方用户名(精确)')}
      hint={tr('对方接受后才会加入企业')}
      isAccount
      value={invitee}
      onChange={(text) => desk.type({ invitee: text })}
      confirm={tr('邀请')}
      busy={busy}
      onConfirm={(username) => void invite(username)}
      close={close}
    />
  )
}
