/*
 * Draws one result as a card: its cover, kind and date, title, creator and quick actions. The list
 * hands in the members and the work going on, and the card turns them into text and data
 * attributes without keeping state of its own. A click on the title opens the result through the
 * navigation, while the actions below open its link or share it.
 */
import { useId } from 'react'
import { currentLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { ParticipantAvatar } from '../../people/ParticipantAvatar.tsx'
import { RolePill } from '../../people/RolePill.tsx'
import type { WorkbenchResult } from '../../records/result.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { creatorOf } from '../creatorOf.ts'
import { resultOpeningOf } from '../opening/ResultOpening.ts'
import { openUrl } from '../openUrl.ts'
import { ResultTitle } from '../ResultTitle.tsx'
import { resultKindNames, resultLinks } from '../resultContent.ts'
import type { CardWork } from './cardWork.ts'
import styles from './ResultCard.module.css'
import { ResultPreview } from './ResultPreview.tsx'
import { tilt } from './tilt.ts'

interface Props {
  workbench: Workbench
  result: WorkbenchResult
  members: readonly GroupRosterEntry[]
  isSelected: boolean
  work: CardWork
}

const dateFormat = { year: 'numeric', month: 'short', day: 'numeric' } as const
/**
 * Every locale but English gets the Chinese form. The day is that of the viewer's time zone,
 * whereas the `dateTime` attribute holds the moment in UTC.
 */
const dateOf = (at: number) =>
  new Date(at).toLocaleDateString(currentLocale() === 'en' ? 'en' : 'zh-CN', dateFormat)

/** A result in the list. The members' beams find it by its attributes. */
export function ResultCard(props: Props) {
  const { workbench, result, members, isSelected, work } = props
  const tr = useWorkbenchTr()
  // `createdAt` has to be a time that `Date` can represent, because `toISOString` throws a
  // RangeError on an invalid date and the card would fail to render.
  const { createdAt, createdBy, id, kind } = result
  const creator = creatorOf(result, members)
  // An empty name counts as unknown too. The avatar gets this replacement, but `share` receives
  // `creator` as it was found.
  const name = creator.name || tr('未知成员')
  // Only the first link gets a button; with no links `link` is undefined and the button is left
  // out.
  const [link] = resultLinks(result)
  const { share } = resultOpeningOf(workbench)
  // Ties the action buttons to the heading, since their labels are the same on each card. `useId`
  // keeps the ids distinct between cards.
  const titleId = useId()
  // With `|| undefined`, attributes for false, zero or empty values disappear. `data-selected` is
  // different: React writes it as "true" or "false", so a selector has to test its value.
  return (
    <article
      className={styles.place}
      data-card-id={id}
      data-saver={createdBy}
      data-live-work={work.creatorLive || undefined}
      data-extra-savers={work.extraSavers || undefined}
      data-live-extra-savers={work.liveExtraSavers || undefined}
    >
      <div
        className={styles.card}
        data-selected={isSelected}
        data-receiving={work.label !== '' || undefined}
        {...tilt}
      >
        <div className={styles.cover}>
          <ResultPreview workbench={workbench} result={result} />
          {work.label && (
            <span className={styles.live}>
              <span>{work.label}</span>
            </span>
          )}
        </div>
        <p className={styles.facts}>
          {tr(resultKindNames[kind])}
          {work.queuedCount > 0 && (
            <span className={styles.queued}>{`${tr('排队中', 'Queued')} ${work.queuedCount}`}</span>
          )}
          <time dateTime={new Date(createdAt).toISOString()}>{dateOf(createdAt)}</time>
        </p>
        <h3 id={titleId} className={styles.title}>
          <button
            type="button"
            aria-current={isSelected || undefined}
            aria-description={`${tr('保存者')} ${name}`}
            onClick={() => navigationOf(workbench).openResult(result)}
          >
            <CardTitle result={result} />
          </button>
        </h3>
        <p className={styles.creator}>
          <ParticipantAvatar
            workbench={workbench}
            participant={{ ...creator, name }}
            members={members}
            size="xs"
          />
          <span>{name}</span>
          <RolePill kind={creator.kind} ai="AI" />
        </p>
        <div className={styles.actions}>
          {link && (
            <CardAction
              icon="external"
              label={tr('快捷打开链接')}
              title={`${tr('快捷打开链接')} · ${link}`}
              about={titleId}
              onClick={() => openUrl(link)}
            />
          )}
          <CardAction
            icon="share"
            label={tr('分享到聊天')}
            about={titleId}
            onClick={() => share(result, creator)}
          />
        </div>
      </div>
    </article>
  )
}

interface ActionProps {
  icon: IconName
  label: string
  /**
   * Shown on hover, and the same as `label` unless given. The link button uses it to show where it
   * leads, while its accessible name stays short.
   */
  title?: string
  /** The id of what it belongs to. */
  about: string
  onClick: () => void
}

const CardAction = ({ about, icon, label, title = label, onClick }: ActionProps) => (
  <button type="button" aria-label={label} aria-describedby={about} title={title} onClick={onClick}>
    <Icon name={icon} size={16} full />
  </button>
)

/** A button needs words, also when nobody gave the result any. */
function CardTitle({ result }: { result: WorkbenchResult }) {
  const tr = useWorkbenchTr()
  const { attachment, kind, text, title } = result
  // A title of nothing but spaces counts as none. Then an attachment's name goes before the text,
  // and the name of the kind comes last. Borrowed words pass through `ResultTitle` as well, so
  // URLs in them are redacted just as in a real title.
  if (title.trim()) return <ResultTitle result={result} />
  const words = attachment?.name ?? text.trim()
  return words ? <ResultTitle result={{ kind, title: words }} /> : tr(resultKindNames[kind])
}
