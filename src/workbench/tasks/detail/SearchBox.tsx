/*
 * Lets the user search a task's discussion and step through the hits. Matches are worked out on
 * each render from the task, the loaded rows and what the search has found, so the list, the
 * counter and the arrows share one order. Choosing a hit, by click, arrow or Enter, goes through
 * `open.locate`, which tells the search which entry was chosen and leads the discussion to it.
 */
import type { KeyboardEvent } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import { CommentTime } from '../../discussion/CommentTime.tsx'
import { peopleOf } from '../../people/People.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { OpenTask } from './OpenTask.ts'
import styles from './SearchBox.module.css'
import { authorName, type SearchMatch, searchMatches, searchMatchSnippet } from './searchMatches.ts'
import { nextMatch } from './TaskSearch.ts'

/** Finds entries of a task's discussion, and leads to one after the other. */
export function SearchBox({ open, task }: { open: OpenTask; task: WorkbenchTask }) {
  const tr = useWorkbenchTr()
  const { search, workbench } = open
  const { active, found, hasFailed, isListOpen, isSearching, query, text } = useStore(search)
  const loaded = useStore(open.discussion.list, ({ rows }) => rows)
  const members = useStore(peopleOf(workbench), (view) => view.members)
  // Going back closes the search first; `true` reports the step as handled.
  useBackHandler(() => {
    search.close()
    return true
  })

  const matches = searchMatches(task, query, loaded, found, (author) => authorName(members, author, tr))
  // Counted from 1, with 0 for no active match, because `findIndex` gives -1 then. The third of
  // five matches gives 3.
  const place = matches.findIndex(({ id }) => id === active) + 1
  // Gives `3/5` when the third of five is active, and the bare total when none is. With no
  // matches, an ellipsis while searching keeps a 0 from looking final.
  const counted = () => {
    if (matches.length === 0) return isSearching ? '…' : '0'
    return place > 0
      ? `${place}/${matches.length}`
      : fillPlaceholders(tr('{n} 条', '{n} found'), { n: matches.length })
  }
  const step = (by: -1 | 1) => {
    // The active id is the starting point, not a stored index, so stepping still works after the
    // list of matches has changed.
    const match = nextMatch(matches, active, by)
    if (match) void open.locate(match.id)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms a candidate and Escape drops it; neither
    // may step or close the search.
    if (isComposingKey(event.nativeEvent)) return
    if (event.key === 'Escape') {
      // Keeps the key from handlers further up, which might close more than the search.
      event.stopPropagation()
      search.close()
    } else if (event.key === 'Enter' && event.target instanceof HTMLInputElement)
      step(event.shiftKey ? -1 : 1)
  }
  // Enter and focus count just for the text input. On a button, Enter already clicks it, and
  // stepping as well would lead to a second entry. An empty query shows neither counter nor list,
  // and a failed search shows the retry in place of the line that nothing matches.
  return (
    <search
      className={styles.box}
      onKeyDown={onKeyDown}
      onFocus={(event) => event.target instanceof HTMLInputElement && search.openList()}
    >
      <div className={styles.row}>
        <div className={styles.field}>
          <SearchField
            value={text}
            onChange={search.type}
            onApply={search.search}
            takesFocus
            label={tr('搜索讨论')}
            placeholder={tr('搜索讨论与进度…')}
            clearLabel={tr('关闭搜索')}
            onClose={search.close}
            keepsFocus
            count={query && counted()}
          />
        </div>
        {matches.length > 0 && (
          <>
            <IconButton
              icon="chevronUp"
              label={tr('上一条匹配')}
              title={tr('上一条')}
              onClick={() => step(-1)}
            />
            <IconButton
              icon="chevronDown"
              label={tr('下一条匹配')}
              title={tr('下一条')}
              onClick={() => step(1)}
            />
          </>
        )}
      </div>
      {isListOpen && hasFailed && (
        <p role="alert" className={styles.nothing}>
          {tr('读取失败')}
          <Button kind="text" size="small" busy={isSearching} onClick={() => void search.read()}>
            {tr('重试')}
          </Button>
        </p>
      )}
      {isListOpen && query && (
        <ul className={styles.matches} aria-label={tr('匹配的讨论')}>
          {matches.map((match) => (
            <li key={match.id}>
              <button
                type="button"
                aria-current={match.id === active || undefined}
                onClick={() => void open.locate(match.id)}
              >
                <Match match={match} query={query} />
              </button>
            </li>
          ))}
          {matches.length === 0 && !hasFailed && (
            <li className={styles.nothing}>{isSearching ? tr('搜索中…') : tr('没有匹配的讨论与进度')}</li>
          )}
        </ul>
      )}
    </search>
  )
}

function Match({ match, query }: { match: SearchMatch; query: string }) {
  // The text comes in three parts around the hit; with an empty `hit` no mark is drawn.
  const { hit, lead, rest } = searchMatchSnippet(match.text, query)
  return (
    <>
      <span className={styles.about}>
        {match.authorName}
        <CommentTime at={match.createdAt} />
      </span>
      <span className={styles.snippet}>
        {lead}
        {hit && <mark>{hit}</mark>}
        {rest}
      </span>
    </>
  )
}
