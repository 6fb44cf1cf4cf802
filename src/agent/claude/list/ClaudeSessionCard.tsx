import { useLocale, useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { type ClaudeSession, claudeRuntimeLabel } from '../claudeSession.ts'
import styles from './ClaudeSessionList.module.css'

/**
 * The year is left out, so moments from different years can read alike.
 */
const timeFormat = { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const

interface Props {
  session: ClaudeSession
  /** It is open beside the list. */
  isCurrent: boolean
  onOpen: (session: ClaudeSession) => void
}

export function ClaudeSessionCard({ session, isCurrent, onOpen }: Props) {
  const tr = useTr()
  const locale = useLocale()
  // The title and cwd are plain strings that may be empty, so both are tested for content below.
  // The time is compared with undefined instead, as 0 is a valid moment and must still be shown.
  const { title, cwd, messageCount, updatedAt, resumable, source } = session
  // A session that isn't resumable can still be opened, as the button is never disabled. Every
  // source other than "desktop-sandbox" gets the text about the lost project path.
  return (
    <div className={styles.session} data-current={isCurrent || undefined}>
      <button
        type="button"
        className={styles.open}
        title={cwd || undefined}
        aria-current={isCurrent || undefined}
        onClick={() => onOpen(session)}
      >
        <span className={styles.title}>{title.trim() || tr('未命名对话')}</span>
        <span className={styles.folder}>{cwd || tr('未知路径')}</span>
        <span className={styles.meta}>
          <span>{counted(messageCount, tr('条消息'))}</span>
          <span>{claudeRuntimeLabel(session, tr)}</span>
          {updatedAt !== undefined && (
            <span>{new Date(updatedAt).toLocaleString(locale === 'en' ? 'en' : 'zh-CN', timeFormat)}</span>
          )}
        </span>
        {!resumable && (
          <span className={styles.limit}>
            <Icon name="eye" size={14} />
            {tr(
              source === 'desktop-sandbox' ? 'Claude Desktop 沙箱会话 · 仅查看' : '项目路径已失效 · 仅查看',
            )}
          </span>
        )}
      </button>
    </div>
  )
}
