/*
 * Draws one search hit as a button with the sender, the time and a preview in a single line. The
 * name is handed in, while the bot mark and the preview are worked out here from the hit.
 */
import { useTr } from '#i18n/locale.ts'
import { PersonBadge } from '#people/contacts/PersonBadge.tsx'
import { usePersonMarks } from '#people/contacts/useContacts.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { messagePreviewText } from '#shared/im/previews.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { useToday } from '#ui/useToday.ts'
import type { ConvSearchHit } from '../../data/search/ConvSearch.ts'
import { useIm } from '../../Im.ts'
import styles from './SearchPanel.module.css'

/**
 * It applies twice: to the making of the preview, and again once that is folded into one line. The
 * last cut counts code points, so it can't split a surrogate pair.
 */
const longestPreview = 120

interface Props {
  hit: ConvSearchHit
  /** How its sender is called. */
  name: string
  onOpen: () => void
}

export function HitRow({ hit, name, onOpen }: Props) {
  const tr = useTr()
  const today = useToday()
  const markOf = usePersonMarks(useIm().ctl)
  const { agent, at, body, bot, sender, senderBot } = hit
  // Messages already marked as from an AI or a bot get no badge here. For the others the account
  // is looked up, together with the flag that came with the hit.
  const isBot = !agent && !bot && markOf(sender, { flag: senderBot }) === 'bot'
  const preview = messagePreviewText(body, agent, tr, longestPreview)
  return (
    <button type="button" className={styles.hit} onClick={onOpen}>
      <span className={styles.about}>
        <bdi className={styles.sender}>{name}</bdi>
        <PersonBadge mark={isBot ? 'bot' : undefined} />
        <span> · {formatChatTime(at, false, today)}</span>
      </span>
      <span className={styles.preview}>{clipCodePoints(oneLine(preview), longestPreview)}</span>
    </button>
  )
}
