/*
 * Shows a shared result in a read-only sheet, built from the share alone: nothing is loaded, and
 * the one action besides closing is opening its link. Facts and origin come first, then
 * attachment, address and text, each only if present; a notice stands in when all three are
 * missing. Title, text and address are shown as they come in, so redaction is up to the caller;
 * ResultShareCard already hands a redacted copy to its onOpen.
 */
import { currentLocale } from '#i18n/locale.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import { formatSizeCeil } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { GroupMarkdown } from '../../texts/GroupMarkdown.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { openUrl } from '../openUrl.ts'
import styles from './ResultSharePreview.module.css'
import { shareKindIcon, shareKindLabel } from './shareContent.ts'

/**
 * Without as const the values would widen to string, which the options of toLocaleString don't
 * accept.
 */
const timeFormat = {
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
} as const

/**
 * Gives the time in the reader's own time zone, since the format names none, or undefined for a
 * number that is no date.
 */
function timeOf(at: number) {
  const time = new Date(at)
  // An invalid Date doesn't throw when formatted but prints as “Invalid Date”, so it is stopped
  // here.
  if (Number.isNaN(time.getTime())) return undefined
  // Any locale other than 'en' gets the Chinese form.
  return time.toLocaleString(currentLocale() === 'en' ? 'en' : 'zh-CN', timeFormat)
}

/** All that a message tells of a result, for whoever doesn't belong to its group. */
export function ResultSharePreview({ share, onClose }: { share: ResultShare; onClose: Close }) {
  const tr = useWorkbenchTr()
  const { attachment, createdAt, createdName, creatorKind, groupName, revision, title, url } = share
  // A link says nothing but its address.
  const text = share.text !== url && share.text
  const time = createdAt && timeOf(createdAt)
  // Worked out even without an attachment, but used only inside the attachment's block, where an
  // empty size also drops the dot after it.
  const size = formatSizeCeil(attachment?.size)
  // The sheet is tall from 301 characters of text on; 300 still get the low one. A text that
  // merely repeats the address is false by now and counts as none.
  return (
    <Sheet
      title={title}
      close={onClose}
      tall={text !== false && text !== undefined && text.length > 300}
      foot={
        <p className={styles.only}>
          <Icon name="eye" size={14} full />
          {tr('仅支持预览 · 如需回复讨论或编辑，请在来源群的工作台中打开')}
        </p>
      }
    >
      <div className={styles.facts}>
        <Tag>
          {tr('工作台成果', 'Workbench Result')}
          {revision !== undefined && ` V${revision}`}
        </Tag>
        <Tag>{tr('只读预览')}</Tag>
        <Tag>{shareKindLabel(share, tr)}</Tag>
      </div>
      <p className={styles.origin}>
        {createdName && (
          <span>
            <bdi>{createdName}</bdi> {creatorKind === 'ai' && <Tag tone="ai">{tr('AI 同事', 'AI')}</Tag>}
          </span>
        )}
        {groupName && (
          <span>
            {tr('来自 ')}
            <bdi>{groupName}</bdi>
          </span>
        )}
        {time && <time>{time}</time>}
      </p>
      {attachment && (
        <div className={styles.piece}>
          <Icon name={shareKindIcon(share)} size={20} full />
          <span className={styles.words}>
            <b>{attachment.name}</b>
            <small>
              {size && `${size} · `}
              {tr('分享的成果附件（仅预览信息，加入来源群后可在工作台打开原件）')}
            </small>
          </span>
        </div>
      )}
      {url && (
        <div className={styles.piece}>
          <Icon name="globe" size={20} full />
          <span className={styles.words}>{url}</span>
          <Button size="small" icon="external" onClick={() => openUrl(url)}>
            {tr('打开链接')}
          </Button>
        </div>
      )}
      {text ? (
        <div className={styles.text}>
          <GroupMarkdown text={text} />
        </div>
      ) : (
        !attachment && !url && <p className={styles.nothing}>{tr('无正文内容')}</p>
      )}
    </Sheet>
  )
}
