/*
 * Shows AIs in two groups with a search over both, and lets one of them be chosen. The search is
 * applied before empty groups are left out, so no heading stands over nothing. The choice lives
 * with the parent: it comes down as `chosen` and goes back up through `onChoose`. The state of the
 * roster has its own line above the groups, which are shown whatever that line says.
 */
import type { FocusEventHandler } from 'react'
import { useTr } from '#i18n/locale.ts'
import { AssistantAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { ListHead, PersonRow } from '#people/rows/PersonRow.tsx'
import { matchesNameQuery } from '#shared/names/matchRank.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Status } from '#ui/kit/Dot.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { tellNews } from '#ui/tellNews.ts'
import { ColleagueFace } from '../picker/RecipientFace.tsx'
import styles from './ForwardToAi.module.css'
import type { AiForwardRecipient, useAiRecipients } from './useAiRecipients.ts'

type Lists = ReturnType<typeof useAiRecipients>

/**
 * One key is compared with the rows of both groups, so an assistant and a colleague must not share
 * a key, or both would be ticked.
 */
interface Choice {
  chosen: string | undefined
  isLocked: boolean
  onChoose: (key: string | undefined) => void
}

interface Props extends Lists, Choice {
  /**
   * Focus events bubble in React, so the handler on the fieldset hears the search input inside it.
   */
  onSearchFocus: FocusEventHandler<HTMLElement>
}

/** The AIs that answer to a search: the assistants of the computers first. */
export function AiRecipientList({ assistants, colleagues, onSearchFocus, ...props }: Props) {
  const tr = useTr()
  const search = useSearchBox()
  const found = (recipients: readonly AiForwardRecipient[]) =>
    recipients.filter((recipient) => matchesNameQuery(recipient, search.applied))
  // The titles are also the React keys of the sections, so they have to differ.
  const groups = [
    { title: tr('我的助理'), recipients: found(assistants) },
    { title: tr('我的 AI 同事'), recipients: found(colleagues) },
  ].filter(({ recipients }) => recipients.length > 0)
  // While one of these holds, an empty list doesn't prove that there are no AIs, so the empty text
  // waits until none does.
  const { errored, loading, signedOut } = props
  return (
    <>
      <fieldset className={styles.search} onFocus={onSearchFocus}>
        <SearchField {...search.inputProps} placeholder={tr('搜索 AI 名称、职责或电脑')} />
      </fieldset>
      <RosterStatus {...props} />
      {groups.map(({ recipients, title }) => (
        <section key={title}>
          <ListHead title={title} count={recipients.length} />
          {recipients.map((recipient) => (
            <AiRow key={recipient.key} recipient={recipient} {...props} />
          ))}
        </section>
      ))}
      {groups.length === 0 && !errored && !loading && !signedOut && (
        <div className={styles.empty}>
          <p ref={tellNews}>{tr(search.searching ? '没有匹配的 AI' : '暂无可转发的 AI')}</p>
          <p>{tr(search.searching ? '换个名称、职责或电脑名试试' : '连接电脑或添加 AI 同事后再试')}</p>
        </div>
      )}
    </>
  )
}

/** Why colleagues may be missing. */
function RosterStatus({ errored, loading, reload, signedOut }: Omit<Lists, 'assistants' | 'colleagues'>) {
  const tr = useTr()
  // Goes before the error and the loading text: someone who is signed out is told to sign in and
  // gets no retry button.
  if (signedOut) return <p className={styles.status}>{tr('登录后查看 AI 同事')}</p>
  if (errored)
    return (
      <div className={styles.status} role="status">
        {tr('同事列表未能刷新')}
        <Button size="small" onClick={() => void reload()}>
          {tr('重试')}
        </Button>
      </div>
    )
  // React renders nothing for `false`, so the line is gone once loading has ended.
  return (
    loading && (
      <p className={styles.status} role="status">
        {tr('正在加载 AI 同事…')}
      </p>
    )
  )
}

/**
 * The tick is worked out from `chosen`, so a click shows only after the parent has taken the key
 * over. Unticking the chosen row reports undefined, which leaves nothing chosen.
 */
function AiRow({ chosen, isLocked, onChoose, recipient }: Choice & { recipient: AiForwardRecipient }) {
  const tr = useTr()
  const { hostLabel, key, name, online, title } = recipient
  // Undefined means that nothing is known and gets words of its own, so it isn't read as offline;
  // the status mark is on for `true` alone.
  const presence = online === undefined ? tr('状态未知') : tr(online ? '在线' : '离线')
  return (
    <PersonRow
      face={<AiFace recipient={recipient} size={40} />}
      name={name}
      note={
        <>
          {title && `${title} · `}
          <Status on={online === true}>{`${hostLabel} · ${presence}`}</Status>
        </>
      }
      control={
        <Checkbox
          round
          label={name}
          about={[title, hostLabel, presence].filter(Boolean).join(' · ')}
          checked={chosen === key}
          disabled={isLocked}
          onChange={(isChosen) => onChoose(isChosen ? key : undefined)}
        />
      }
    />
  )
}

export function AiFace({ recipient, size }: { recipient: AiForwardRecipient; size: number }) {
  const { ai, avatar, name } = recipient
  // The presence of `host` tells the two kinds apart. The test also narrows the type, so
  // `colleagueId` can be read in the other branch.
  return 'host' in ai ? (
    <AssistantAvatar name={name} avatar={avatar} size={size} />
  ) : (
    <ColleagueFace id={ai.colleagueId} name={name} avatar={avatar} size={size} />
  )
}
