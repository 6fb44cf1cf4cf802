/*
 * Renders a sent message from the untyped details of a call. readPeerSent first turns them into a
 * typed message with defaults, and the hop count, file lists and closing status line are all drawn
 * from that. Files part ways by their sent flag: sent ones with a path become cards, the others a
 * list with reasons.
 */
import { AttachmentCardStack } from '#agent/render/attachments/AttachmentCardStack.tsx'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { MarkBody } from './MarkBody.tsx'
import styles from './marks.module.css'
import { peerSentStatus, readPeerSent, unsentReason } from './peerSent.ts'

/** What the assistant has written to a colleague, and whether it has arrived. */
export function SentToColleagueMark({ details }: { details: Readonly<Record<string, unknown>> }) {
  const tr = useTr()
  const message = readPeerSent(details)
  // With a hopMax of 5, hop 5 marks the counter as reached and hop 6 as over; below that the
  // attribute is left out.
  const { files, hop, hopMax, text, toName, toTitle } = message
  const status = peerSentStatus(message, tr)
  // Only a literal true counts as sent when the details are read, so a file without the flag lands
  // here.
  const unsent = files.filter(({ sent }) => !sent)
  return (
    <section className={styles.mark}>
      <header className={styles.head}>
        <Glyph char="💬" />
        <h3>{fillPlaceholders(tr('发给 {name}'), { name: toTitle ? `${toName}·${toTitle}` : toName })}</h3>
        <span
          className={styles.hops}
          data-limit={hop > hopMax ? 'over' : hop === hopMax ? 'reached' : undefined}
        >
          {fillPlaceholders(tr('连续第 {n}/{max} 条'), { n: hop, max: hopMax })}
        </span>
      </header>
      <MarkBody text={text} />
      <AttachmentCardStack entries={files.flatMap(({ path, sent }) => (sent && path ? path : []))} />
      {unsent.length > 0 && (
        <ul className={styles.unsent}>
          {unsent.map((file, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two files may have the same name
            <li key={index}>
              {file.name} · {tr(unsentReason(file))}
            </li>
          ))}
        </ul>
      )}
      <p className={styles.status} data-tone={status.tone}>
        {status.text}
      </p>
    </section>
  )
}
