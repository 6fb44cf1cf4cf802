/*
 * Lists whom an "@" can mention, in a sheet with a search field. The caller owns the typed text
 * and gets each change of it, while the rows follow a second value that the field applies. Picking
 * a row hands back the text to insert; closing is left to the caller.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import {
  type MentionCandidate,
  type MentionRoster,
  mentionCandidates,
} from '#markdown/mentions/mentionCandidates.ts'
import { Button } from '#ui/kit/Button.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useDismissal } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { AgentAvatar } from '../faces/colleagues/AgentAvatar.tsx'
import type { FaceSource } from '../faces/FaceCache.ts'
import { ImAvatar } from '../faces/ImAvatar.tsx'
import { PersonRow } from '../rows/PersonRow.tsx'
import styles from './picker.module.css'

const faceSize = 40

interface Props {
  ctl: FaceSource
  /** Missing while it loads. */
  roster?: MentionRoster
  /** The user's own account. */
  me: string
  /** What was typed behind the "@", here or in the message. */
  query: string
  onQueryChange: (query: string) => void
  nameOf: (username: string) => string
  /** The second line of a row. */
  subtitleOf?: (candidate: MentionCandidate) => string | undefined
  /** Told what to write behind the "@". */
  onPick: (insert: string, candidate: MentionCandidate) => void
  onClose: () => void
  title?: string
  /**
   * Changes the text shown when there are no rows. It is also the key of that paragraph, so a
   * change mounts a new one and `tellNews` is called again for the new text.
   */
  loading?: boolean
  /**
   * Replaces the text for an empty list, but rows already known stay above it.
   */
  error?: boolean
  /**
   * Without it the error is shown with no button.
   */
  onRetry?: () => void
}

/** Whom an "@" may mean: the AI colleagues and people of a group. */
export function MentionPickerSheet(props: Props) {
  const {
    ctl,
    error,
    loading,
    me,
    nameOf,
    onClose,
    onPick,
    onQueryChange,
    onRetry,
    query,
    roster,
    subtitleOf,
  } = props
  const tr = useTr()
  // It is open for as long as an "@" is being typed.
  const close = useDismissal(onClose)
  const list = useRef<HTMLDivElement>(null)
  // An empty roster stands in until the real one is there, so the rows can be worked out on every
  // render.
  const known = roster ?? { humans: [], agents: [] }
  // Starts with what was already typed, so that the first rows match it. Later changes of `query`
  // reach the rows through `onApply`.
  const [applied, apply] = useState(query)
  const rows = mentionCandidates(known, me, applied, nameOf)
  // Counted by the same function with an empty search, so whoever it leaves out is missing from
  // both numbers, as in "3 / 12".
  const total = mentionCandidates(known, me, '', nameOf).length
  // The element around the list is what scrolls. New results start at the top, and a layout effect
  // moves them there before they are painted.
  useLayoutEffect(() => void list.current?.parentElement?.scrollTo({ top: 0 }), [applied])

  return (
    <Sheet
      title={props.title ?? tr('选择提醒的人')}
      note={roster && `${rows.length} / ${total}`}
      close={close}
    >
      <div ref={list} className={styles.sheet}>
        <div className={styles.search}>
          <SearchField
            value={query}
            onChange={onQueryChange}
            onApply={apply}
            placeholder={tr('搜索群成员…')}
            keepsFocus
          />
        </div>
        {rows.map((row) => (
          <PersonRow
            key={row.key}
            face={<Face ctl={ctl} candidate={row} />}
            name={row.label}
            tags={<KindTag candidate={row} />}
            note={subtitleOf?.(row)}
            onClick={() => onPick(row.insert, row)}
          />
        ))}
        {error ? (
          <div className={styles.state} role="alert">
            {tr('群成员加载失败')}
            {onRetry && <Button onClick={onRetry}>{tr('重试')}</Button>}
          </div>
        ) : (
          rows.length === 0 && (
            <p key={`${loading}`} ref={tellNews} className={styles.state}>
              {tr(loading ? '正在加载群成员…' : '没有匹配的人')}
            </p>
          )
        )}
      </div>
    </Sheet>
  )
}

/**
 * A candidate without an account name has no account to look a face up by, so it is drawn from its
 * own name and avatar.
 */
const Face = ({ ctl, candidate }: { ctl: FaceSource; candidate: MentionCandidate }) => {
  const { avatar, bot, label, username } = candidate
  return username === null ? (
    <AgentAvatar name={label} avatar={avatar} size={faceSize} />
  ) : (
    <ImAvatar ctl={ctl} username={username} name={label} bot={bot} size={faceSize} />
  )
}

/**
 * The AI tag wins when a candidate is both agent and bot; ordinary people get no tag.
 */
function KindTag({ candidate: { agent, bot } }: { candidate: MentionCandidate }) {
  const tr = useTr()
  if (agent) return <Tag tone="ai">AI</Tag>
  return bot && <Tag>{tr('机器人')}</Tag>
}
