/*
 * Offers what can be done with one document and hands the choice to the store or, for its folder,
 * to the caller. Whatever is chosen first closes the sheet and then starts, so progress and
 * failures show on the page below and not in here.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { ArmedButton } from '../ArmedButton.tsx'
import type { KnowledgeDocument } from './documentRecords.ts'
import styles from './documents.module.css'
import type { KnowledgeDocuments } from './KnowledgeDocuments.ts'

interface Props {
  document: KnowledgeDocument
  store: KnowledgeDocuments
  /** The computer doesn't read scanned pages by itself. */
  canRecognise: boolean
  /**
   * True for a download of any document of this library, as the store brings one at a time.
   */
  isDownloading: boolean
  /** Leads to the folder that holds it. */
  onFolder?: () => void
  close: Close
}

/** What can be done with one document. */
export function DocumentSheet({ document, store, canRecognise, isDownloading, onFolder, close }: Props) {
  const tr = useTr()
  // `error` stays as the computer sent it and is translated only where it is shown. The search for
  // 'AI 识别' below needs the untranslated words; on translated ones the button would be missing in
  // other languages.
  const { id, name, path, status, error } = document
  // Nobody waits for the promise, so an act has to deal with its own failures, as the store's
  // methods do by putting them into their view.
  const after = (act: () => unknown) => () => {
    close()
    void act()
  }
  return (
    <Sheet title={tr('文件操作')} close={close}>
      <p className={styles.file}>{path ?? name}</p>
      {error && <p className={styles.problem}>{tr(error)}</p>}
      <div className={styles.actions}>
        <Button
          size="tall"
          icon="download"
          disabled={isDownloading}
          onClick={after(() => store.download(document))}
        >
          {tr('下载原件')}
        </Button>
        {onFolder && (
          <Button size="tall" icon="folder" onClick={after(onFolder)}>
            {tr('所在文件夹')}
          </Button>
        )}
        {canRecognise && status === 'error' && error?.includes('AI 识别') && (
          <Button size="tall" icon="sparkles" onClick={after(() => store.recognise(id))}>
            {tr('AI 识别')}
          </Button>
        )}
        {(status === 'error' || status === 'needs-env') && (
          <Button size="tall" icon="refresh" onClick={after(() => store.retry(id))}>
            {tr('重试')}
          </Button>
        )}
        <ArmedButton
          size="tall"
          icon="trash"
          label={tr('删除')}
          armedLabel={tr('确认')}
          onConfirm={after(() => store.delete(id))}
        />
      </div>
    </Sheet>
  )
}
