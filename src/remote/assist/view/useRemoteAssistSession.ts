/*
 * Turns the followed state of one assistance session into plain values for rendering: the stored
 * view, its two actions, a state label and an `about` object. The hook gathers the inputs from the
 * controller, the contact names and the translator, and aboutSession derives the rest from them
 * without hooks of its own. Both derived values are worked out anew on each render, from the same
 * view.
 */
import { useEffect } from 'react'
import type { PeopleNames } from '#people/contacts/names.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import { assistanceRoles, isAssistanceClosed } from '../assistanceRecord.ts'
import { assistancesFor } from '../assistances.ts'
import { assistanceRoleText, assistanceStateLabel } from '../assistanceTexts.ts'
import type { AssistanceView } from '../FollowedAssistance.ts'

/**
 * Taken from the hook itself, so a change to what it returns reaches this type without a second
 * edit.
 */
export type ShownAssistance = ReturnType<typeof useRemoteAssistSession>

/** One session as its card and its sheet show it in a chat. */
export function useRemoteAssistSession(ctl: MultiNodeController, id: string, conv: string) {
  const tr = useRemoteTr()
  const followed = useController(ctl, assistancesFor)(id)
  const me = useController(ctl, accountKeyOf)
  const { distinctNameOf } = useContactNameResolver(ctl)
  const view = useStore(followed)
  // What show returns is handed to React as the clean-up, which runs before another session or
  // chat is shown and on unmount.
  useEffect(() => followed.show(conv), [followed, conv])
  return {
    ...view,
    act: followed.act,
    refresh: followed.refresh,
    label: tr(view.error ? '状态待刷新' : assistanceStateLabel(view.session)),
    about: aboutSession(view, { conv, distinctNameOf, me, tr }),
  }
}

interface Reader extends Pick<PeopleNames, 'distinctNameOf'> {
  conv: string
  me: string
  tr: Translate
}

/** What a session means to whoever reads of it in a chat. */
function aboutSession({ session, error }: AssistanceView, { conv, distinctNameOf, me, tr }: Reader) {
  // Without a session `about` is undefined, so callers check it before reading roles.
  if (!session) return
  const roles = assistanceRoles(session, me)
  const isClosed = isAssistanceClosed(session)
  // An error is enough to end this: a connected, active session that isn't closed then reads as
  // 'soon', not 'now'.
  const isLive = session.state === 'active' && Boolean(session.connectedAt) && !error
  const isAtHome = session.conv === conv
  const isMine = roles.isOwner || roles.isController
  const when = isLive ? 'now' : isClosed ? 'over' : 'soon'
  const withName = (text: string, username: string) =>
    fillPlaceholders(tr(text), { name: distinctNameOf(username) })
  return {
    ...session,
    ...roles,
    isClosed,
    isLive,
    /** It belongs to this chat. */
    isAtHome,
    /** Something can be done about it here and now. */
    isOpen: isAtHome && isMine && !isClosed && !error,
    role: withName(assistanceRoleText(roles.isOwner, when), roles.friend),
    ownersComputer: withName('{name} 的电脑', session.ownerUsername),
  }
}
