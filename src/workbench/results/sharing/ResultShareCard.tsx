/*
 * Draws a shared result as one button, and a fixed card for a result that is gone. The share first
 * goes through withoutKeys; what the card shows and what onOpen receives are both taken from that
 * redacted copy, never from the prop itself. The helpers of shareContent.ts then choose tone,
 * label, excerpt and host, and an optional part that turns out empty leaves its line out.
 */
import type { ResultShare } from '#shared/results/resultShare.ts'
import { formatSizeCeil } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import styles from './ResultShareCard.module.css'
import {
  resultItemCategory,
  shareExcerpt,
  shareKindIcon,
  shareKindLabel,
  shareLinkHost,
  withoutKeys,
} from './shareContent.ts'

interface Props {
  share: ResultShare
  /** The reader belongs to the group that it is from. */
  inGroup: boolean
  /**
   * Receives the redacted copy, not the object passed in as share, so comparing the two by
   * identity fails.
   */
  onOpen: (share: ResultShare) => void
}

/** Stands for a result that its group's workbench has no more. */
export function GoneResultCard() {
  const tr = useWorkbenchTr()
  return (
    <div className={styles.card}>
      <span className={styles.top}>{tr('工作台成果', 'Workbench Result')}</span>
      <span className={styles.excerpt}>{tr('这项成果已删除或不可见')}</span>
    </div>
  )
}

/** A result of some group's workbench, as a message carries it. */
export function ResultShareCard({ share: sent, inGroup, onOpen }: Props) {
  const tr = useWorkbenchTr()
  // Must come before anything is read from the share: a field taken from sent would bring back
  // what was redacted.
  const share = withoutKeys(sent)
  const { attachment, createdName, creatorKind, groupName, kind, revision, text = '', title, url } = share
  // A missing text has become '', so there is always a string to shorten. The excerpt is shown
  // only when it adds something: not when it equals the title, nor when the text is just the url.
  const excerpt = shareExcerpt(text)
  // False for kinds other than link, and '' for a link without an address; either way the line
  // with the globe is left out.
  const host = kind === 'link' && shareLinkHost(url)
  return (
    <button
      type="button"
      className={styles.card}
      data-tone={resultItemCategory(share)}
      aria-label={`${tr('工作台成果')}：${title}`}
      onClick={(event) => {
        // Keeps the click to the card, so that handlers on elements around it don't act on it as
        // well.
        event.preventDefault()
        event.stopPropagation()
        onOpen(share)
      }}
    >
      <span className={styles.top}>
        <span className={styles.badge}>
          <Icon name={shareKindIcon(share)} size={16} full />
        </span>
        <span className={styles.eyebrow}>{tr('工作台成果', 'Workbench Result')}</span>
        <Tag>{shareKindLabel(share, tr)}</Tag>
        {revision !== undefined && <span className={styles.revision}>V{revision}</span>}
      </span>
      <b className={styles.title} dir="auto">
        {title}
      </b>
      {attachment && (
        <span className={styles.line}>
          <Icon name={shareKindIcon(share)} size={14} full />
          <span className={styles.name}>{attachment.name}</span>
          {formatSizeCeil(attachment.size)}
        </span>
      )}
      {host && (
        <span className={styles.line}>
          <Icon name="globe" size={14} full />
          <span className={styles.name}>{host}</span>
        </span>
      )}
      {excerpt && excerpt !== title && text !== url && (
        <span className={styles.excerpt} dir="auto">
          {excerpt}
        </span>
      )}
      <span className={styles.foot}>
        <span className={styles.origin}>
          {createdName && creatorKind === 'ai' && <Icon name="sparkles" size={12} full />}
          {createdName && <bdi>{createdName}</bdi>}
          {groupName && (
            <>
              {createdName && ' · '}
              <bdi>{groupName}</bdi>
            </>
          )}
        </span>
        <span className={styles.way}>
          {tr(inGroup ? '进入工作台' : '查看成果')}
          <Icon name="chevronRight" size={14} />
        </span>
      </span>
    </button>
  )
}
