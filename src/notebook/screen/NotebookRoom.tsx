import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import { notebookOf } from '../store/notebooks.ts'
import styles from './NotebookScreen.module.css'
import { NotebookScreen } from './NotebookScreen.tsx'

/** The notebook of whoever is signed in. Another account or region has another one. */
export function NotebookRoom({ ctl, onBack }: { ctl: MultiNodeController; onBack: () => void }) {
  const notebook = useController(ctl, notebookOf)
  return notebook ? (
    <NotebookScreen key={notebook.scope} notebook={notebook} onBack={onBack} />
  ) : (
    <NotConnected onBack={onBack} />
  )
}

/** Nobody knows which notes to show before the relay is found. */
function NotConnected({ onBack }: { onBack: () => void }) {
  const tr = useTr()
  return (
    <div className={styles.waiting}>
      <PageHeader title={useNotebookTr()('个人笔记')} onBack={onBack} />
      <p role="status">
        <Spinner size={14} /> {tr('正在连接…')}
      </p>
    </div>
  )
}
