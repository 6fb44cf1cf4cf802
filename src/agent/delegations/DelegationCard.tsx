/*
 * Shows one handed-over task as a card that folds open. The details of the call are read first,
 * their id leads to the current record, and delegationView joins the delivery, that record and the
 * time into the view that all parts draw from. Closed, the card shows shortened plain text; open,
 * Whole shows the task and the note in full.
 */
import { useState } from 'react'
import { AttachmentCardStack } from '#agent/render/attachments/AttachmentCardStack.tsx'
import { useTr } from '#i18n/locale.ts'
import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { DelegationState } from './DelegationState.tsx'
import { type DelegationStatusView, delegationView } from './delegationStatus.ts'
import styles from './delegations.module.css'
import { MarkBody } from './marks/MarkBody.tsx'
import { type DelegationDetails, readDelegationDetails } from './readDelegationDetails.ts'
import { useDelegationLookup } from './useDelegationLookup.ts'

/** More than two lines hold. */
const previewCharacters = 200

/** A task that the assistant has handed to a colleague, and what becomes of it. */
export function DelegationCard({ details }: { details: Readonly<Record<string, unknown>> }) {
  const tr = useTr()
  // Starts closed, and the state belongs to this card alone.
  const [isOpen, setIsOpen] = useState(false)
  const call = readDelegationDetails(details)
  // Called on every render, also when the details carry no id, since a hook can't be skipped.
  const { lookup, now } = useDelegationLookup(call.id)
  const view = delegationView(call.delivery, lookup, now)
  // Once the card is open, Whole shows the note under its label, so the footer drops it to avoid
  // saying it twice. The reason stays in the footer in both states.
  const news = isOpen ? undefined : view.note
  return (
    <section className={styles.card}>
      <button type="button" className={styles.head} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <span className={styles.route} aria-hidden="true">
          <span className={styles.origin}>{tr('助')}</span>
          <i className={styles.wire} data-wire={view.wire} />
          <Avatar name={call.name || '·'} size={28} squared />
        </span>
        <span className={styles.who}>
          <bdi className={styles.name}>{call.name}</bdi>
          {call.title && <bdi className={styles.title}>{call.title}</bdi>}
          {call.isRemote && <Tag>{tr('另一台电脑')}</Tag>}
        </span>
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />
        {!isOpen && <span className={styles.task}>{plainTextSummary(call.task, previewCharacters)}</span>}
        <DelegationState view={view} />
      </button>
      {view.live && <i className={styles.activity} />}
      {(news || view.reason) && (
        <div className={styles.footer}>
          {news && (
            <p className={styles.news}>
              <b>{tr(view.live ? '正在' : '进展')}</b> {plainTextSummary(news, previewCharacters)}
            </p>
          )}
          {view.reason && <p>{tr(view.reason)}</p>}
        </div>
      )}
      {isOpen && <Whole call={call} view={view} />}
    </section>
  )
}

/**
 * The note needs both its text and a label to appear. The receipts stand inside the line with the
 * id, so without an id they aren't shown either; with 2 receipts the line ends in "· 已回执 2", with
 * 0 that part is missing.
 */
function Whole({ call, view }: { call: DelegationDetails; view: DelegationStatusView }) {
  const tr = useTr()
  return (
    <div className={styles.body}>
      {view.note && view.noteLabel && (
        <section>
          <h4>{tr(view.noteLabel)}</h4>
          <MarkBody text={view.note} />
        </section>
      )}
      <section>
        <h4>{tr('派下去的原话')}</h4>
        <MarkBody text={call.task} />
      </section>
      <AttachmentCardStack entries={call.files} />
      {call.id && (
        <p className={styles.id}>
          {tr('委派编号')} {call.id}
          {view.receipts > 0 && ` · ${tr('已回执')} ${view.receipts}`}
        </p>
      )}
    </div>
  )
}
