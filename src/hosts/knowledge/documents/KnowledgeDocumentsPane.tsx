/*
 * Shows the documents of one knowledge base as a folder tree or as search results, with an upload
 * bar below and a sheet for a single document. One store, made when the pane is mounted, does the
 * loading, uploading and changing, and what it publishes is drawn here. The place in the tree
 * belongs to the caller: it comes in as `place`, and changes go out through `onPlace`. Polling
 * keeps the list fresh, and the sheet and the tree both read from the latest reply.
 */
import { useEffect, useState } from 'react'
import { downloads } from '#files/phone/Downloads.ts'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { useTransferQuestion } from '../../useTransferQuestion.ts'
import page from '../KnowledgeBasePage.module.css'
import type { KnowledgeCommand } from '../knowledgeBaseScope.ts'
import { DocumentSheet } from './DocumentSheet.tsx'
import { DocumentTree } from './DocumentTree.tsx'
import { findDocuments, type KnowledgeDocsReply } from './documentRecords.ts'
import styles from './documents.module.css'
import { goToFolder, type TreePlace, treeRows } from './documentTree.ts'
import { KnowledgeDocuments } from './KnowledgeDocuments.ts'
import { UploadBar } from './UploadBar.tsx'
import { noFolderUpload } from './uploadProblem.ts'

interface Props {
  call: KnowledgeCommand
  kbId: string
  /** The folder of the computer that takes uploads. */
  inboxDir: string
  /** The computer can be asked now. */
  isUsable: boolean
  /**
   * Outlives this pane if the caller keeps it, unlike the search and the open sheet.
   */
  place: TreePlace
  onPlace: (place: TreePlace) => void
  onChanged: () => void
}

const pollMs = 15_000
/**
 * A single document that is being parsed is enough for this pace; once none is and the environment
 * isn't being prepared, the slower one returns.
 */
const busyPollMs = 3000

/** The computer is at work on them. */
const isBusy = ({ docs, environment }: KnowledgeDocsReply) =>
  environment.status === 'preparing' || docs.some(({ status }) => status === 'parsing')

/** The documents of a knowledge base, as the folders that they came from. */
export function KnowledgeDocumentsPane(props: Props) {
  const { call, kbId, inboxDir, isUsable, place, onPlace, onChanged } = props
  const tr = useTr()
  // Made once from the first props, so a later `kbId`, `call` or `onChanged` doesn't reach it.
  // Another knowledge base needs a newly mounted pane.
  const [store] = useState(() => new KnowledgeDocuments({ call, kbId, onChanged }))
  const view = useStore(store)
  const { reply, isLoading, loadError, actionError } = view
  // The downloads are shared by the whole app and go on after the pane is left. The selector picks
  // the one whose key belongs to this library, so it is found again on return.
  const download = useStore(downloads, store.downloading)
  const search = useSearchBox()
  // Holds the id and not the document, so an open sheet follows what later polls bring.
  const opened = useOver<string>()
  useTransferQuestion(view.upload !== undefined)
  // The cleanup makes an upload stop at its next check and outdates the loads under way. Entering
  // again resets the mark, so the effect may run more than once.
  useEffect(store.enter, [store])
  // Nothing else here loads the list unasked. Before the first reply the slower pace applies.
  useVisiblePolling(store.load, reply && isBusy(reply) ? busyPollMs : pollMs, isUsable)
  // Also runs on mount. The store keeps the error of a failed upload or download, because no list
  // would show that the file is missing.
  useEffect(() => {
    if (isUsable) store.computerIsBack()
  }, [store, isUsable])
  useBackHandlerWhen(search.searching, () => {
    search.clear()
    return true
  })

  const { applied: query, searching: isSearch } = search
  // The failed action goes first, as the user asked for it. A successful load clears only
  // `loadError`, so the other stays until the next action, a change of folder or the computer's
  // return.
  const error = actionError ?? loadError
  const go = (folder: string, isOpen?: boolean) => {
    store.clearError()
    onPlace(goToFolder(place, folder, isOpen))
  }
  // Search results are flat, hence depth 0 for all of them. Folding hands the tree no rows but
  // leaves the current folder as it is, so uploads still go there.
  return (
    <>
      <div className={page.content}>
        <div className={styles.search}>
          <SearchField {...search.inputProps} placeholder={tr('搜索名称或路径')} />
          <IconButton
            icon="refresh"
            label={tr('刷新')}
            disabled={isLoading}
            onClick={() => void store.load()}
          />
        </div>
        {error && <Notice tone="danger">{error}</Notice>}
        {reply && <Environment {...reply} busy={view.isPreparing} onPrepare={store.prepare} />}
        {reply && place.folder && !reply.hasFolders && <Notice tone="warning">{tr(noFolderUpload)}</Notice>}
        {!reply && !loadError && (
          <p className={page.empty} role="status">
            <Spinner /> {tr('加载中…')}
          </p>
        )}
        {reply && !isSearch && (
          <div className={styles.head}>
            <button type="button" className={styles.all} onClick={() => go('')}>
              {tr('全部文档')}
            </button>
            <Button
              kind="text"
              size="small"
              aria-expanded={!place.isFolded}
              onClick={() => onPlace({ ...place, isFolded: !place.isFolded })}
            >
              {place.isFolded ? tr('展开') : tr('收起')}
            </Button>
          </div>
        )}
        {reply && (
          <DocumentTree
            rows={
              isSearch
                ? findDocuments(reply.docs, query).map((document) => ({ document, depth: 0 }))
                : place.isFolded
                  ? []
                  : treeRows(reply.docs, place.open)
            }
            place={place}
            isSearch={isSearch}
            isPreparing={reply.environment.status === 'preparing'}
            isDownloading={download !== undefined}
            onFolder={go}
            onDownload={store.download}
            onMore={({ id }) => opened.open(id)}
          />
        )}
        {reply && !isSearch && reply.docs.length === 0 && !loadError && (
          <p className={page.empty}>{place.folder ? tr('当前文件夹没有文档') : tr('还没有文档')}</p>
        )}
        {reply && isSearch && findDocuments(reply.docs, query).length === 0 && (
          <p className={page.empty}>{tr('没有匹配的文档')}</p>
        )}
      </div>
      <UploadBar
        reply={reply}
        folder={place.folder}
        upload={view.upload}
        download={download}
        onUpload={(file) => store.upload(file, place.folder, inboxDir)}
        onRoot={() => {
          // While a search is on the tree is hidden, so the root wouldn't be seen without this.
          search.clear()
          go('')
        }}
      />
      <Opened over={opened}>
        {(openId, close) => {
          // A poll or a deletion may have removed it while its sheet was open; then nothing is
          // drawn.
          const document = reply?.docs.find(({ id }) => id === openId)
          if (!document) return null
          const showFolder = () => {
            search.clear()
            // Opens the folder as well, or the document would stay hidden in it. The root is ''
            // and has nothing to open: 'a/b' sends true, '' sends false.
            go(document.folder, document.folder !== '')
          }
          // The way to the folder is offered only from a search, since the tree shows it already.
          return (
            <DocumentSheet
              document={document}
              store={store}
              canRecognise={!reply?.readsScans}
              isDownloading={download !== undefined}
              onFolder={isSearch ? showFolder : undefined}
              close={close}
            />
          )
        }}
      </Opened>
    </>
  )
}

interface EnvironmentProps extends Pick<KnowledgeDocsReply, 'environment'> {
  /**
   * Covers this phone's own request until it is answered; 'preparing' is what the computer reports
   * of itself.
   */
  busy: boolean
  onPrepare: () => Promise<void>
}

/** What the computer reads documents with, when that isn't ready. */
function Environment({ environment: { status, error }, busy, onPrepare }: EnvironmentProps) {
  const tr = useTr()
  if (status === 'preparing') return <Notice>{tr('电脑正在准备解析环境，完成后会自动解析文档。')}</Notice>
  // Only a failure leaves something to do here. A ready environment needs no words.
  if (status !== 'error') return null
  return (
    <>
      <Notice tone="danger">{tr('解析环境准备失败') + (error ? `：${tr(error)}` : '')}</Notice>
      <Button busy={busy} onClick={() => void onPrepare()}>
        {tr('重试准备环境')}
      </Button>
    </>
  )
}
