/*
 * Shows friend requests in both directions: those waiting for the user's answer, with two buttons,
 * and those the user has sent, without. Both lists come straight from the contacts and vanish when
 * empty. An answer is sent first and the contacts are reloaded after it, so it is the reload and
 * not the button that takes a row away.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { useContactNameResolver, useContacts } from '#people/contacts/useContacts.ts'
import { ListHead, PersonRow } from '#people/rows/PersonRow.tsx'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useIm } from '../../Im.ts'
import styles from './contacts.module.css'

/** Who wants to become a friend. */
export function IncomingRequests() {
  const tr = useTr()
  const { ctl } = useIm()
  const { incoming } = useContacts(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  // Without requests the head isn't drawn either. This has to stay below the hooks, which must run
  // in every render.
  if (incoming.length === 0) return null
  return (
    <section>
      <ListHead title={tr('新的朋友')} />
      {incoming.map(({ message, username }) => {
        const name = displayNameOf(username)
        // For "ann7", shown as "Ann" with the message "hi", this is "ann7 · hi". If the name is
        // the username and there is no message, it is an empty string and the row has no note.
        const note = [name !== username && username, message].filter(Boolean).join(' · ')
        return (
          <PersonRow
            key={username}
            face={<Avatar name={name} account={username} size={40} />}
            name={name}
            note={note && <span className={styles.message}>{note}</span>}
            actions={<Answers username={username} name={name} />}
          />
        )
      })}
    </section>
  )
}

/** One answer, which can't be changed while it is on its way. A row may push in, or move up, under a finger. */
function Answers({ name, username }: { name: string; username: string }) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  // Undefined while nothing is chosen, then true for accepted or false for declined. The
  // comparisons below are strict for that reason: the chosen button is busy, the other disabled,
  // and with undefined neither is.
  const [given, setGiven] = useState<boolean>()
  const answer = async (isAccepted: boolean) => {
    // Set before the request goes out, so the buttons show the choice at once.
    setGiven(isAccepted)
    // Must be finished before the reload, which might otherwise still bring the request back as
    // unanswered.
    await messaging.friends.answerFriendRequest(username, isAccepted)
    // The buttons stay as they are until they go with their row.
    await contactsFor(ctl).loadContacts()
    // Matters if the row is still there after the reload: its buttons can be used again.
    setGiven(undefined)
  }
  return (
    <>
      <Button
        ref={ignoreEarlyTaps}
        size="small"
        kind="primary"
        aria-description={name}
        busy={given === true}
        disabled={given === false}
        onClick={() => void answer(true)}
      >
        {tr('接受')}
      </Button>
      <Button
        ref={ignoreEarlyTaps}
        size="small"
        aria-description={name}
        busy={given === false}
        disabled={given === true}
        onClick={() => void answer(false)}
      >
        {tr('拒绝')}
      </Button>
    </>
  )
}

/** Whom the user has asked. */
export function OutgoingRequests() {
  // Nothing can be done in these rows, so they have neither actions nor a click.
  const tr = useTr()
  const { ctl } = useIm()
  const { outgoing } = useContacts(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  // As with the incoming ones, no requests means no section, and the hooks come first.
  if (outgoing.length === 0) return null
  return (
    <section>
      <ListHead title={tr('等待对方通过')} />
      <div className={styles.waiting}>
        {outgoing.map(({ username }) => {
          // The username goes into the note just where the name differs from it.
          const name = displayNameOf(username)
          return (
            <PersonRow
              key={username}
              face={<Avatar name={name} account={username} size={40} />}
              name={name}
              note={name !== username && username}
            />
          )
        })}
      </div>
    </section>
  )
}
