/*
 * Shows the reactions to a message as one button per emoji with a count. Reactions picks those of
 * one seq from the conversation's store and draws nothing if there are none; Given groups them,
 * marks the groups the user is in, and on a tap names the people in a notice.
 */
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { sameAccount } from '#shared/account/names.ts'
import { useStore } from '#ui/useStore.ts'
import type { Reaction } from '../../data/live/Reactions.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import styles from './ImMessageRow.module.css'

/**
 * A map keeps the order of insertion, so emojis stand in the order of their first use, and people
 * within one in the order they reacted. 👍, ❤, 👍 gives 👍 with two and then ❤ with one.
 */
function byEmoji(reactions: readonly Reaction[]) {
  const groups = new Map<string, Reaction[]>()
  for (const reaction of reactions)
    groups.set(reaction.emoji, [...(groups.get(reaction.emoji) ?? []), reaction])
  return groups
}

/** With what a message was answered. A tap tells by whom. */
export function Reactions({ seq }: { seq: number }) {
  const { messaging } = useIm()
  const reactions = useStore(messaging.reactions.of(useConv()), ({ bySeq }) => bySeq.get(seq))
  return reactions?.length ? <Given reactions={reactions} /> : null
}

function Given({ reactions }: { reactions: readonly Reaction[] }) {
  const { ctl, messaging } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const { me } = messaging.signIn
  return (
    <div className={styles.reactions}>
      {[...byEmoji(reactions)].map(([emoji, given]) => (
        <button
          key={emoji}
          type="button"
          data-mine={given.some(({ username }) => sameAccount(username, me)) || undefined}
          onClick={() =>
            messaging.notice.showImNotice(given.map(({ username }) => displayNameOf(username)).join('、'))
          }
        >
          <i>{emoji}</i> <b>{given.length}</b>
        </button>
      ))}
    </div>
  )
}
