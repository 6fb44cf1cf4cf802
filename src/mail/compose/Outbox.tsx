/*
 * Lists what became of sent mails, reading everything from the WrittenMails store; only whether
 * the section is open is held here. An entry that left without its copy being stored gets a
 * button, which calls retrySentCopy and comes back as a changed entry and a note.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import { mailErrorText } from '../engine/mailErrorText.ts'
import type { MailOutboxEntry } from '../engine/mailRecords.ts'
import styles from './WrittenMails.module.css'
import type { WrittenMails } from './WrittenMails.ts'

/**
 * A mail with an unknown or failed result never counts, even if its copy is pending: only one that
 * was sent may have its copy stored.
 */
const lacksCopy = ({ state, sentCopy }: MailOutboxEntry) => state === 'sent' && sentCopy === 'pending'

/**
 * A state without a text here is shown by its raw name.
 */
const states: Partial<Record<MailOutboxEntry['state'], string>> = {
  sent: '已发送',
  unknown: '结果未知，请核对，不要重复发送',
  failed: '发送失败',
}

/** What became of the mails that were sent lately. */
export function Outbox({ written }: { written: WrittenMails }) {
  const tr = useTr()
  const { note, outbox, storing } = useStore(written)
  // The section starts closed; the note stands outside it, so the result of storing a copy is
  // visible either way.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      {note && (
        <div className={styles.note}>
          <Notice>{note}</Notice>
        </div>
      )}
      {outbox.length > 0 && (
        <Section
          title={`${tr('发件箱')} (${outbox.length})`}
          open={isOpen}
          onToggle={() => setIsOpen(!isOpen)}
        >
          <Card>
            {outbox.map((entry) => (
              <div key={entry.id} className={styles.entry}>
                <p>
                  {entry.subject || tr('(无主题)')} ·{' '}
                  {tr(lacksCopy(entry) ? '已发送 · 已发送副本待保存' : (states[entry.state] ?? entry.state))}
                </p>
                {entry.detail && <p className={styles.detail}>{mailErrorText(new Error(entry.detail))}</p>}
                {lacksCopy(entry) && (
                  <Button
                    size="small"
                    disabled={storing !== undefined}
                    onClick={() => void written.retrySentCopy(entry.id)}
                  >
                    {tr('仅补存已发送副本')}
                  </Button>
                )}
              </div>
            ))}
          </Card>
        </Section>
      )}
    </>
  )
}
