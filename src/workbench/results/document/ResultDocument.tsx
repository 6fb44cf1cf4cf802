/*
 * Draws the content of one result: the way back to its task, its title, its file, then either an
 * address or a text with its links, and last the acts on it. Addresses are shortened for display
 * only, while the acts and the opening get the untouched result. Editing and deleting start here
 * but happen in the dialog of `resultEditingOf`, and they are offered for the latest version
 * alone.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { ReferenceList } from '#ui/links/ReferenceList.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { CollapsibleBody } from '../../discussion/CollapsibleBody.tsx'
import type { WorkbenchResult } from '../../records/result.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { GroupMarkdown } from '../../texts/GroupMarkdown.tsx'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { resultEditingOf } from '../editing/ResultEditing.ts'
import { resultOpeningOf } from '../opening/ResultOpening.ts'
import { openUrl } from '../openUrl.ts'
import { ResultTitle } from '../ResultTitle.tsx'
import { resultLinks } from '../resultContent.ts'
import styles from './ResultDocument.module.css'
import { ResultFile } from './ResultFile.tsx'

/**
 * The two heights differ so that folding is worth a click: a text of 200 px stays whole, and one
 * of 210 px loses 50 when it folds to 160.
 */
const foldsFromPx = 210
const foldedPx = 160

interface Props {
  workbench: Workbench
  result: WorkbenchResult
  /** An older version can't be changed. */
  isLatest: boolean
  /** A discussion follows, which nobody wants to scroll to past a long text. */
  collapseBody: boolean
  commentCount: number
  onJumpToDiscussion?: (() => void) | undefined
}

/** What a result says, at the head of its page. */
export function ResultDocument(props: Props) {
  const { workbench, result, isLatest } = props
  const tr = useWorkbenchTr()
  const { edit, remove } = resultEditingOf(workbench)
  return (
    <div className={styles.document}>
      {result.sourceTaskId && (
        <div className={styles.source}>
          <Button
            kind="text"
            size="small"
            icon="todo"
            onClick={() => navigationOf(workbench).openOriginalTask(result)}
          >
            {tr('原任务')}
          </Button>
        </div>
      )}
      {hasTitle(result) && (
        <h2 className={styles.title}>
          <ResultTitle result={result} />
        </h2>
      )}
      {result.attachment && <ResultFile workbench={workbench} result={result} file={result.attachment} />}
      {result.kind === 'link' ? <Address workbench={workbench} result={result} /> : <Text {...props} />}
      {isLatest && (
        <div className={styles.acts}>
          <button type="button" onClick={() => edit(result)}>
            {tr('编辑')}
          </button>
          <button type="button" data-danger onClick={() => remove(result)}>
            {tr('删除')}
          </button>
        </div>
      )}
    </div>
  )
}

/**
 * A result without `url` has its address in `text`. An empty `url` still counts as one, because
 * `??` passes over null and undefined only.
 */
const addressOf = ({ text, url }: WorkbenchResult) => redactUrls(url ?? text)

/** Not where the words below, or the file, say the same. */
function hasTitle(result: WorkbenchResult) {
  const { attachment, kind, title } = result
  if (!title.trim()) return false
  // Both sides are shortened before they are compared, so a title that repeats the whole address,
  // with its query, is still seen as the same and left out.
  if (kind === 'link') return redactUrls(title) !== addressOf(result)
  // A file's title is left out when it equals the file's name. Without an attachment there is no
  // name to equal, so the title shows.
  return kind !== 'file' || title !== attachment?.name
}

function Address({ workbench, result }: Pick<Props, 'result' | 'workbench'>) {
  const tr = useWorkbenchTr()
  return (
    <div className={styles.address}>
      <Icon name="globe" size={18} full />
      <span>{addressOf(result)}</span>
      <IconButton
        icon="external"
        label={tr('在系统浏览器中打开')}
        onClick={() => void resultOpeningOf(workbench).open(result)}
      />
    </div>
  )
}

function Text({ result, collapseBody, commentCount, onJumpToDiscussion }: Props) {
  const tr = useWorkbenchTr()
  const { revision, text } = result
  // This is drawn as part of the collapsible body, so a result with an empty text has no jump even
  // if a handler is given.
  const jump = onJumpToDiscussion && (
    <Button
      kind="text"
      size="small"
      onClick={onJumpToDiscussion}
    >{`${tr('直达讨论')} (${commentCount})`}</Button>
  )
  // The body is keyed by the revision: another version mounts it anew, and a text that was
  // unfolded in one version doesn't carry that state into the next.
  return (
    <>
      {text && (
        <CollapsibleBody
          key={revision}
          threshold={foldsFromPx}
          collapsedHeight={foldedPx}
          disabled={!collapseBody}
          expandLabel={tr('展开全文', 'Read full result')}
          collapseLabel={tr('收起正文')}
          trailingAction={jump}
        >
          <GroupMarkdown text={redactUrls(text)} interactiveLinks onOpenUrl={openUrl} />
        </CollapsibleBody>
      )}
      <ReferenceList
        links={resultLinks(result)}
        heading={tr('参考链接：')}
        copyLabel={tr('复制链接')}
        copiedLabel={tr('已复制')}
        copy={copyToClipboard}
      />
    </>
  )
}
