/*
 * Picks the sheet to draw from `sheet.kind` and wires up how each one ends. The create and
 * credentials kinds are dealt with first, as they carry no member; the others share one set of
 * props built around `sheet.member`. A change that yields credentials leads on to the credentials
 * sheet through `onOpen`, while the others close and leave a short message.
 */
import { useTr } from '#i18n/locale.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { CreateMemberSheet } from './CreateMemberSheet.tsx'
import { CredentialsSheet } from './CredentialsSheet.tsx'
import { CapSheet, DeleteMemberSheet, NoteSheet, ResetPasswordSheet } from './EditMemberSheets.tsx'
import { MemberActionsSheet } from './MemberActionsSheet.tsx'
import type { Act, Credentials, MemberSheet } from './sheetKinds.ts'

interface Props {
  sheet: MemberSheet
  close: Close
  /** The main account's name. */
  owner: string
  busy: boolean
  isFull: boolean
  act: Act
  onCopy: (text: string) => void
  onTell: (text: string) => void
  /** Puts another sheet in its place. */
  onOpen: (sheet: MemberSheet) => void
}

/** The sheet that is open over the list of members. */
export function MemberSheets({ sheet, close, owner, busy, isFull, act, onCopy, onTell, onOpen }: Props) {
  const tr = useTr()
  // Takes the title first and the credentials once they exist. They travel only inside the sheet's
  // own value, so nothing here keeps them after that sheet is gone.
  const showOnce = (title: string) => (credentials: Credentials) =>
    onOpen({ kind: 'credentials', title, credentials })
  if (sheet.kind === 'create') {
    const onCreated = showOnce(tr('子账号已创建'))
    return <CreateMemberSheet {...{ owner, busy, isFull, act, onCreated, close }} />
  }
  if (sheet.kind === 'credentials') {
    return (
      <CredentialsSheet title={sheet.title} credentials={sheet.credentials} onCopy={onCopy} close={close} />
    )
  }
  const onDone = (text: string) => {
    close()
    onTell(text)
  }
  // Must stay below the two returns above: only they narrow `sheet` to the kinds that have a
  // member.
  const change = { member: sheet.member, busy, act, onDone, close }
  switch (sheet.kind) {
    case 'actions':
      return <MemberActionsSheet {...change} onCopy={onCopy} onOpen={onOpen} />
    case 'cap':
      return <CapSheet {...change} />
    case 'note':
      return <NoteSheet {...change} />
    case 'password':
      return <ResetPasswordSheet {...change} onReset={showOnce(tr('密码已重置'))} />
    case 'delete':
      return <DeleteMemberSheet {...change} />
  }
}
