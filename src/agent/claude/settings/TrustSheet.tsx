import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useDismissal } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './TrustSheet.module.css'

interface Props {
  cwd: string
  onTrust: () => void
  /** Also what Back does; a tap beside the question is no answer. */
  onCancel: () => void
}

/** Asks before the first session starts in a folder: what lies in there tells the agent what to do. */
export function TrustSheet({ cwd, onTrust, onCancel }: Props) {
  const tr = useTr()
  return (
    <Sheet
      unasked
      wrapsTitle
      title={tr('信任此工作目录？')}
      ignoresTapBeside
      close={useDismissal(onCancel)}
      controls={false}
      actions={
        <>
          <Button size="tall" onClick={onCancel}>
            {tr('取消')}
          </Button>
          <Button kind="primary" size="tall" onClick={onTrust}>
            {tr('信任并创建')}
          </Button>
        </>
      }
    >
      <p className={styles.folder}>{cwd}</p>
      <p className={styles.note}>
        {tr(
          'Claude 将能读取此目录中的项目说明、Hooks 和 MCP 配置，并按所选权限执行操作。仅信任你了解其内容的目录。',
        )}
      </p>
    </Sheet>
  )
}
