/*
 * Turns members of organisations, friends and bots into the same kind of row, each with its own
 * rule for the name, the badge and the second line. Names and marks come from the contact hooks,
 * and a click opens the contact by its username. Friends and bots also answer a long press, which
 * is handed up to the parent together with its place, as the menus are drawn elsewhere.
 */
import { useTr } from '#i18n/locale.ts'
import { PersonBadge } from '#people/contacts/PersonBadge.tsx'
import { useContactNameResolver, useOrgDirectory, usePersonMarks } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { directoryIndex } from '#people/organisations/directoryIndex.ts'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import type { OrgMember } from '#shared/office/orgDirectory.ts'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import type { Point } from '#ui/kit/Menu.tsx'
import { useIm } from '../../Im.ts'
import { useOpenContact } from './useOpenContact.ts'

/**
 * The second line joins what is there with spaces: job "Designer" and department "UI" give
 * "Designer UI", with the account in front where it is needed to tell people apart.
 */
export function MemberRow({ member: { deptName, jobTitle, realName, username } }: { member: OrgMember }) {
  const { ctl } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const mark = usePersonMarks(ctl)(username)
  const { isOpen, open } = useOpenContact()
  const { identities } = directoryIndex(useOrgDirectory(ctl).orgs)
  // Somebody missing from the index gets an empty object, so both flags are undefined and the
  // account is left out.
  const { hasDouble, orgPlace } = identities.get(username) ?? {}
  // Whoever works for two organisations is listed in both, maybe beside a namesake with the same work.
  const account = (hasDouble || orgPlace) && username
  // The organisation's own name for the member comes first; an empty one falls back to the name
  // the contacts give.
  const name = realName || displayNameOf(username)
  return (
    <PersonRow
      face={<ImAvatar ctl={ctl} username={username} name={name} size={40} bot={mark === 'bot'} />}
      name={name}
      tags={<PersonBadge mark={mark} />}
      note={[account, jobTitle, deptName].filter(Boolean).join(' ')}
      isOpen={isOpen(username)}
      onClick={() => open(username)}
    />
  )
}

interface FriendProps {
  username: string
  kind?: string | undefined
  /**
   * Called by the pencil button in the row, while the long press goes to onHold.
   */
  onRemark: () => void
  onHold: (at?: Point) => void
}

export function FriendRow({ username, kind, onRemark, onHold }: FriendProps) {
  const tr = useTr()
  const { ctl } = useIm()
  // Where this is the username itself, the second line is left out rather than saying the same
  // twice.
  const name = useContactNameResolver(ctl).displayNameOf(username)
  // An unknown kind is left out of the options altogether, not passed as undefined.
  const mark = usePersonMarks(ctl)(username, kind === undefined ? {} : { kind })
  const { isOpen, open } = useOpenContact()
  return (
    <PersonRow
      face={<ImAvatar ctl={ctl} username={username} name={name} size={40} bot={mark === 'bot'} />}
      name={name}
      tags={<PersonBadge mark={mark} />}
      note={name !== username && username}
      actions={
        <IconButton
          icon="pencil"
          tone="dim"
          size={18}
          label={tr('备注')}
          aria-description={name}
          onClick={onRemark}
        />
      }
      hold={useLongPress(onHold)}
      isOpen={isOpen(username)}
      onClick={() => open(username)}
    />
  )
}

/**
 * A bot's name serves as its username too, for the face as for opening it. The mark is fixed here,
 * without the lookup that the other rows make.
 */
export function BotRow({ name, onHold }: { name: string; onHold: (at?: Point) => void }) {
  const tr = useTr()
  const { ctl } = useIm()
  const { isOpen, open } = useOpenContact()
  return (
    <PersonRow
      face={<ImAvatar ctl={ctl} username={name} name={name} size={40} bot />}
      name={name}
      tags={<PersonBadge mark="bot" />}
      note={tr('程序账号 · 长按管理')}
      hold={useLongPress(onHold)}
      isOpen={isOpen(name)}
      onClick={() => open(name)}
    />
  )
}
