/*
 * Lists earlier versions of the open note and previews one before it is restored. Revisions from
 * the archive may need opening first and go through show, whereas those in the note's own history
 * hold their page already. Either way the page ends up in shown, which swaps the list for the
 * preview, and only from there can it be restored.
 */
import { useRef, useState } from 'react'
import { useLocale } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { NoteDate } from '../list/NoteDate.tsx'
import { notebookTr, useNotebookTr } from '../notebookTr.ts'
import { type NotebookNote, type NotebookPage, pageOf } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import type { NoteArchive } from '../open/NoteArchive.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import styles from './inspector.module.css'
import { NothingYet } from './NothingYet.tsx'
import { PageText } from './PageText.tsx'

interface Props {
  note: OpenNote
  archive: NoteArchive
  onClose: () => void
}

/** Earlier versions of the open note: those that the phone kept, and those at the relay. */
export function NoteHistory({ note, archive, onClose }: Props) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const { history, isBusy, stored } = useStore(note)
  // Until the archive names a before, the stored version stands in for it, or 0 for a note that
  // isn't stored. Loading is offered only above 1: at version 5 there may be earlier ones, at
  // version 1 there are none.
  const { revisions, before = stored?.version ?? 0 } = useStore(archive)
  // The list shows while this is undefined. It holds the page itself, so the preview doesn't
  // depend on the list any more.
  const [shown, setShown] = useState<{ label: string; page: NotebookPage }>()
  /** An encrypted version takes a while to open: by then another one may have been tapped. */
  const wanted = useRef<NotebookNote>(undefined)
  const timeOf = (ms: number) => new Date(ms).toLocaleString(isEnglish ? 'en-US' : 'zh-CN')

  // A failure to open becomes undefined and ends in a toast, so it never rejects for that reason.
  async function show(revision: NotebookNote) {
    wanted.current = revision
    const page = await note.pageOfRevision(revision).catch(() => undefined)
    // Tap A, then B: when A is ready, wanted holds B, so A is dropped, and a failure of A says
    // nothing either.
    if (wanted.current !== revision) return
    if (page) setShown({ label: `v${revision.version} · ${timeOf(revision.updated)}`, page })
    else showToast(tr('密码不正确，或内容已损坏'))
  }

  // The preview and the inspector close before the restoring is done, so a toast has to tell of
  // it, and it does so only if the note answers that it worked.
  async function restore(page: NotebookPage) {
    setShown(undefined)
    onClose()
    if (await note.restore(page)) showToast(notebookTr('已恢复该版本'))
  }

  if (shown) {
    return (
      <>
        <div className={styles.previewBar}>
          <Button icon="arrowLeft" onClick={() => setShown(undefined)}>
            {tr('返回列表', 'Back')}
          </Button>
          <Button kind="primary" disabled={isBusy} onClick={() => void restore(shown.page)}>
            {tr('恢复此版本')}
          </Button>
        </div>
        <article className={styles.preview}>
          <p className={styles.facts}>{shown.label}</p>
          <h3>{shown.page.title || tr('无标题笔记')}</h3>
          <PageText markdown={shown.page.markdown} request={note.notebook.request} />
        </article>
      </>
    )
  }

  const titleOf = (page: NotebookPage) => noteTitle(page, tr('无标题笔记'))
  return (
    <>
      {before > 1 && (
        <Button wide size="tall" disabled={isBusy} onClick={() => void archive.load()}>
          {tr('加载云端更早版本')}
        </Button>
      )}
      {revisions.length > 0 && (
        <div className={styles.well}>
          {revisions.map((revision) => {
            // An encrypted revision has no page here and gets a general title. It can still be
            // tapped, as show asks the note to open it.
            const page = pageOf(revision)
            return (
              <Row
                key={revision.version}
                title={`v${revision.version} · ${page ? titleOf(page) : tr('加密历史版本')}`}
                value={<NoteDate at={revision.updated} />}
                disabled={isBusy}
                leads="nowhere"
                onClick={() => void show(revision)}
              />
            )
          })}
        </div>
      )}
      {history.length > 0 && (
        <div className={styles.well}>
          {history.map(({ at, page }, index) => (
            <Row
              // biome-ignore lint/suspicious/noArrayIndexKey: two may have been kept at the same moment
              key={`${at} ${index}`}
              title={titleOf(page)}
              note={timeOf(at)}
              leads="nowhere"
              onClick={() => {
                // Makes a revision that is still being opened drop its result, which would
                // otherwise replace this page once it was ready.
                wanted.current = undefined
                setShown({ label: timeOf(at), page })
              }}
            />
          ))}
        </div>
      )}
      {revisions.length + history.length === 0 && (
        <NothingYet
          title={tr('暂无历史快照')}
          text={tr('持续编辑或跨设备同步后，这里会自动保留可恢复的版本。')}
        />
      )}
    </>
  )
}
