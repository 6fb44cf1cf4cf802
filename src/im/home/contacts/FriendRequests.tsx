import { useTr } from '#i18n/locale.ts'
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
  const { ctl, messaging } = useIm()
  const { incoming } = useContacts(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  if (incoming.length === 0) return null
  const { answerFriendRequest } = messaging.friends
  return (
    // It may push in while somebody taps another row.
    <section ref={ignoreEarlyTaps}>
      <ListHead title={tr('新的朋友')} />
      {incoming.map(({ message, username }) => {
        const name = displayNameOf(username)
        const note = [name !== username && username, message].filter(Boolean).join(' · ')
        return (
          <PersonRow
            key={username}
            face={<Avatar name={name} account={username} size={40} />}
            name={name}
            note={note && <span className={styles.message}>{note}</span>}
            actions={
              <>
                <Button size="small" kind="primary" onClick={() => void answerFriendRequest(username, true)}>
                  {tr('接受')}
                </Button>
                <Button size="small" onClick={() => void answerFriendRequest(username, false)}>
                  {tr('拒绝')}
                </Button>
              </>
            }
          />
        )
      })}
    </section>
  )
}

/** Whom the user has asked. */
export function OutgoingRequests() {
  const tr = useTr()
  const { ctl } = useIm()
  const { outgoing } = useContacts(ctl)
  const { displayNameOf } = useContactNameResolver(ctl)
  if (outgoing.length === 0) return null
  return (
    <section>
      <ListHead title={tr('等待对方通过')} />
      <div className={styles.waiting}>
        {outgoing.map(({ username }) => {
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
