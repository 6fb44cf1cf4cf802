/*
 * Draws the dialog for whatever draft is open: fields for a new or an edited result, a summary for
 * a deletion. The draft holds all state, so typing goes into it and its snapshot decides which
 * buttons, messages and limits show. Submitting closes the dialog only when the draft reports
 * success. Once the result is gone, saving gives way to copying the words.
 */
import { useId } from 'react'
import { resultTextMaxChars, resultTitleMaxChars } from '#shared/results/limits.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { TextArea, TextField } from '#ui/kit/TextField.tsx'
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { copyAndToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { ResultTitle } from '../ResultTitle.tsx'
import { resultKindIcons, resultKindNames } from '../resultContent.ts'
import { canSave, isTooLong, newerWords, type ResultDraft } from './ResultDraft.ts'
import { resultEditingOf } from './ResultEditing.ts'
import styles from './ResultEditor.module.css'

const headings = { create: '新建成果', edit: '编辑成果', delete: '删除成果' }

/** The dialog of `resultEditingOf`, as long as somebody has opened it. */
export const ResultEditor = ({ workbench }: { workbench: Workbench }) => (
  <Opened over={resultEditingOf(workbench).writing}>
    {(draft, close) => <Editor draft={draft} close={close} />}
  </Opened>
)

function Editor({ draft, close }: { draft: ResultDraft; close: Close }) {
  const tr = useWorkbenchTr()
  const form = useId()
  const view = useStore(draft)
  const { hasFailed, isBusy, isGone, selection, text, title } = view
  const isDeletion = selection.mode === 'delete'
  const doing = isDeletion ? '删除中…' : '正在保存…'
  // Cancelling gives up the words, while closing the sheet in another way calls `close` alone and
  // leaves them kept for the next time.
  const cancel = () => {
    // Words that wait for the next edit aren't what is given up here.
    if (!isDeletion) draft.discard()
    close()
  }
  // After a refusal the dialog stays open, and the draft's `hasFailed`, `isGone` or newer words
  // explain why.
  const submit = async () => {
    if (await draft.submit()) close()
  }
  // The submit button is handed over among the sheet's actions, outside the form element, so it is
  // tied to the form by id. The sheet may not close while busy, as the answer is still to come.
  return (
    <Sheet
      title={tr(headings[selection.mode])}
      close={close}
      mayClose={() => !isBusy}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={cancel}>
            {tr('取消')}
          </Button>
          {!isGone && (
            <Button
              type="submit"
              form={form}
              kind={isDeletion ? 'danger' : 'primary'}
              size="tall"
              busy={isBusy}
              disabled={!canSave(selection, view)}
            >
              {isBusy ? tr(doing) : isDeletion ? tr('确认删除', 'Delete result') : tr('保存')}
            </Button>
          )}
          {isGone && !isDeletion && (
            <Button size="tall" icon="copy" onClick={() => void copyAndToast(`${title}\n\n${text}`.trim())}>
              {tr('复制')}
            </Button>
          )}
        </>
      }
    >
      <form
        id={form}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would send the form itself and load a page.
          event.preventDefault()
          void submit()
        }}
      >
        {selection.mode === 'delete' ? (
          <Deleted result={selection.result} />
        ) : (
          <Fields
            draft={draft}
            hasFile={selection.mode === 'edit' && selection.result.attachment !== undefined}
          />
        )}
        {(hasFailed || isGone) && (
          <p role="alert" className={styles.trouble}>
            {tr(
              isGone
                ? '这项成果已删除或不可见'
                : '保存失败，请重试。若其他成员已修改此项，请关闭后重新打开。',
            )}
          </p>
        )}
      </form>
    </Sheet>
  )
}

/**
 * Defined once outside the component so that its identity is stable. React calls a ref function
 * again whenever it is a new one, so an inline function would scroll back to the notice at each
 * keystroke. It gets null when the notice goes away.
 */
const reveal = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

function Fields({ draft, hasFile }: { draft: ResultDraft; hasFile: boolean }) {
  const tr = useWorkbenchTr()
  const view = useStore(draft)
  // Set only if the user has changed something and the version differs from the one they began
  // with, such as begun 3 and a result at revision 4.
  const newer = newerWords(view)
  // The message names both limits, because `isTooLong` doesn't tell which field is over. It stands
  // at the text field even if the title is the long one.
  const limits = `${tr('标题')} ≤ ${resultTitleMaxChars} · ${tr('正文')} ≤ ${resultTextMaxChars}`
  // Both fields are read-only while busy: the order is made from a snapshot taken at the start, so
  // later words would not be in it.
  return (
    <>
      {newer && (
        <section ref={reveal} className={styles.newer}>
          <p role="alert">{tr('这项成果已被修改，现在的内容是：')}</p>
          <b>{newer.title}</b>
          <p className={styles.words}>{newer.text}</p>
          <p>{tr('你写的内容还在下面，保存后会替换它。')}</p>
        </section>
      )}
      <TextField
        label={tr(view.selection.mode === 'create' ? '标题（可选）' : '标题')}
        value={view.title}
        readOnly={view.isBusy}
        onChange={(title) => draft.type({ title })}
      />
      <TextArea
        label={tr(hasFile ? '说明' : '正文')}
        rows={7}
        value={view.text}
        readOnly={view.isBusy}
        error={isTooLong(view) ? limits : ''}
        onChange={(text) => draft.type({ text })}
      />
    </>
  )
}

/** Shows what is about to be gone. */
function Deleted({ result }: { result: WorkbenchResult }) {
  const tr = useWorkbenchTr()
  const { attachment, kind, title } = result
  // A blank title falls back to the file's name, and without a file to the name of the kind, so
  // there is something to recognise before confirming.
  const hasTitle = title.trim() !== ''
  return (
    <>
      <div className={styles.deleted}>
        <b>{hasTitle ? <ResultTitle result={result} /> : (attachment?.name ?? tr(resultKindNames[kind]))}</b>
        {attachment && attachment.name !== redactUrls(title).trim() && (
          <span className={styles.file}>
            <Icon name={resultKindIcons[kind]} size={16} full />
            {attachment.name}
          </span>
        )}
      </div>
      <p className={styles.note}>{tr('删除后，群成员将无法再从成果列表查看此项。')}</p>
    </>
  )
}
