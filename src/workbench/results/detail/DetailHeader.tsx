/*
 * Renders the head of an opened result: the title with its revision, sharing, the controls of the
 * discussion, the search field and the bar that stays in sight. It keeps no state of its own. It
 * subscribes to the stores hanging on `open` and passes taps either to those stores or to the
 * callbacks of its parent, which does the scrolling. Revision and summary come from `shown`, so
 * they follow the version being viewed.
 */
import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { StickyContextBar } from '../../discussion/StickyContextBar.tsx'
import { peopleOf } from '../../people/People.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { creatorOf } from '../creatorOf.ts'
import { resultOpeningOf } from '../opening/ResultOpening.ts'
import type { CommentSearch } from './CommentSearch.ts'
import type { OpenResult } from './OpenResult.ts'
import styles from './ResultDetail.module.css'

/** More than fits on a line. */
const longestSummary = 200

interface Props {
  open: OpenResult
  shown: WorkbenchResult
  /** The document lies above what is in sight. */
  docPassed: boolean
  onBack: () => void
  onTop: () => void
  onDiscussion: () => void
}

export function DetailHeader({ open, shown, docPassed, onBack, onTop, onDiscussion }: Props) {
  const tr = useWorkbenchTr()
  const { sharedDiscussion } = useStore(open)
  // Counts the comments read so far, not those that exist: it grows when older pages are opened.
  // It comes from the whole discussion, so a search doesn't change it.
  const count = useStore(open.discussion, ({ comments }) => comments.length)
  const isSearching = useStore(open.search, ({ isOpen }) => isOpen)
  const members = useStore(peopleOf(open.workbench), (view) => view.members)
  const share = () => resultOpeningOf(open.workbench).share(shown, creatorOf(shown, members))
  const badge = `V${shown.revision}`
  // An empty title falls back to the text. URLs are redacted in the full string before it is
  // shortened, so the limit can't cut an address in half ahead of the redaction.
  const summary = plainTextSummary(redactUrls(shown.title || shown.text), longestSummary)
  return (
    <PageHeader
      title={
        <span className={styles.title}>
          {tr('成果详情')}
          <Tag>{badge}</Tag>
        </span>
      }
      onBack={onBack}
      actions={<IconButton icon="share" label={tr('分享到聊天')} onClick={share} />}
    >
      {sharedDiscussion && (
        <div className={styles.strip}>
          <Strip>
            <Button
              size="pill"
              icon="quote"
              aria-label={count > 0 ? `${tr('跳到讨论')} ${count}` : tr('跳到讨论')}
              onClick={onDiscussion}
            >
              {count > 0 && count}
            </Button>
            <Button size="pill" icon="search" aria-expanded={isSearching} onClick={open.search.toggle}>
              {tr('搜索评论')}
            </Button>
            <Button size="pill" icon="clock" onClick={open.version.openHistory}>
              {tr('版本历史')}
            </Button>
          </Strip>
        </div>
      )}
      {isSearching && <CommentSearchField search={open.search} />}
      <StickyContextBar
        visible={docPassed}
        summary={summary || tr('成果详情')}
        badge={badge}
        onBackToTop={onTop}
      />
    </PageHeader>
  )
}

/**
 * Mounted only while the search is open. The text lives in the `search` store and not in the
 * field, so other parts of the page work with the same search.
 */
function CommentSearchField({ search }: { search: CommentSearch }) {
  const tr = useWorkbenchTr()
  const text = useStore(search, (view) => view.text)
  return (
    <div className={styles.search}>
      <SearchField
        value={text}
        onChange={search.type}
        onApply={search.search}
        placeholder={tr('搜索评论')}
        takesFocus
      />
    </div>
  )
}
