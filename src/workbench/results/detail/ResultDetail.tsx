/*
 * Lays out the page of one result: header, document, discussion, composer and version history. It
 * holds one `OpenResult` for as long as it is mounted, renders from that object's stores and lets
 * `follow` run for the same time. Scrolling and focus are handled here through refs, since header,
 * discussion and composer all act on the same area. A result that is gone gets a reduced page
 * instead.
 */
import { useEffect, useRef, useState } from 'react'
import type { ComposerHandle } from '#composer/result/resultComposerProps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { prefersReducedMotion } from '#ui/motion.ts'
import { useStore } from '#ui/useStore.ts'
import { keepOrbAbove } from '../../assistant/orbFloor.ts'
import type { ReplyTarget } from '../../discussion/replyTarget.ts'
import { useColleagueNews } from '../../discussion/useColleagueNews.ts'
import { useReadingPlace } from '../../discussion/useReadingPlace.ts'
import { useStickyContext } from '../../discussion/useStickyContext.ts'
import { WordsLeft } from '../../discussion/WordsLeft.tsx'
import type { SaverKey } from '../../records/fields.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { nearArea } from '../cards/useNearViewport.ts'
import { ResultDocument } from '../document/ResultDocument.tsx'
import { resultEditingOf } from '../editing/ResultEditing.ts'
import { CommentComposer } from './CommentComposer.tsx'
import { DetailHeader } from './DetailHeader.tsx'
import { Discussion } from './Discussion.tsx'
import { openResult, shownResult } from './OpenResult.ts'
import styles from './ResultDetail.module.css'
import { TroubleLine } from './TroubleLine.tsx'
import { VersionHistory } from './VersionHistory.tsx'

interface Props {
  workbench: Workbench
  /** As the list has it, or as it was read when it was opened. */
  item: WorkbenchResult
  onBack: () => void
  /** Who works on it now. */
  liveSavers?: readonly SaverKey[]
}

/** A result with its versions and what is said about it. */
export const ResultDetail = (props: Props) => <KnownResult key={props.item.id} {...props} />

function KnownResult({ workbench, item, onBack, liveSavers = [] }: Props) {
  const tr = useWorkbenchTr()
  // Created once per mount. A changed `item` with the same id reaches it through `learn` below,
  // while another id mounts the component anew by its key.
  const [open] = useState(() => openResult(workbench, item))
  const area = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const talk = useRef<HTMLElement>(null)
  const editor = useRef<ComposerHandle>(null)
  const { isRead, mark, sharedDiscussion } = useStore(open)
  const { newest, viewed } = useStore(open.version)
  const { comments, isGone } = useStore(open.discussion)
  const { hits, isOpen: isSearching } = useStore(open.search)
  // `follow` returns its own cleanup, so React ends polling and subscriptions when the page goes
  // away.
  useEffect(open.follow, [open])
  useEffect(() => open.version.learn(item), [open, item])
  // Editing of a result that can't be read any more is closed as soon as a read has found that
  // out.
  useEffect(() => {
    if (isGone) resultEditingOf(workbench).closeFor(item.id)
  }, [isGone])

  // A keyboard leaves no room for the result and what was found below it.
  useEffect(() => {
    if (hits) talk.current?.scrollIntoView({ block: 'start' })
  }, [hits])

  const shown = shownResult({ newest, viewed })
  // The third argument changes with what moves the layout: `3 false false` becomes `3 true false`
  // when the search field opens at revision 3.
  const { docPassed, scrolled } = useStickyContext(area, body, `${shown.revision} ${isSearching} ${isGone}`)
  useReadingPlace(area, open.discussion, mark)
  useColleagueNews(workbench, comments, isRead)
  // Whoever prefers less motion gets a jump instead of an animated scroll.
  const behavior = prefersReducedMotion() ? 'instant' : 'smooth'
  const toTop = () => area.current?.scrollTo({ top: 0, behavior })
  const toDiscussion = () => talk.current?.scrollIntoView({ block: 'start', behavior })
  const reply = (target: ReplyTarget) => {
    // The target is set first, so that the composer already knows whom it answers when it gets the
    // focus.
    open.writing.answer(target)
    editor.current?.focus()
  }
  // Scrolls up only when the version is on screen. After a failure the reader keeps their place,
  // and `acts` holds the problem.
  const view = async (revision: number) => {
    if (await open.viewResultVersion(revision)) toTop()
  }
  // Has to stay below the hooks, which React needs in the same order at each render. The effects
  // go on running, so a later read that succeeds brings the full page back.
  if (isGone) {
    return (
      <article className={styles.page} aria-label={tr('成果详情')}>
        <PageHeader title={tr('成果详情')} onBack={onBack} />
        <EmptyState scene="message" text={tr('这项成果已删除或不可见')} />
        <WordsLeft workbench={workbench} id={item.id} />
      </article>
    )
  }
  // Judged by the whole discussion and not by the hits, so a search without matches doesn't unfold
  // the document again.
  const hasTalk = sharedDiscussion && comments.length > 0
  // Savers `a` and `b` give `a,b`. Without any the string is empty, `live` is falsy, and spreading
  // it adds no attributes.
  const savers = liveSavers.join(',')
  const live = savers && {
    'data-card-id': item.id,
    'data-savers': savers,
    'data-live-savers': savers,
    'data-live-work': true,
  }
  // The dock lies outside the scrolled `area`, so it doesn't move with the document. The button
  // for the newest version needs a viewed version that is older: with V2 viewed and V5 the newest
  // it offers V5, with equal revisions it is left out.
  return (
    <article
      className={styles.page}
      aria-label={tr('成果详情')}
      data-result-id={item.id}
      data-revision={shown.revision}
      data-scrolled={scrolled || undefined}
      {...live}
    >
      <section ref={area} className={styles.area} {...nearArea(160)}>
        <DetailHeader
          open={open}
          shown={shown}
          docPassed={docPassed}
          onBack={onBack}
          onTop={toTop}
          onDiscussion={toDiscussion}
        />
        <div className={styles.content}>
          {viewed && newest.revision > viewed.revision && (
            <Button size="pill" icon="refresh" onClick={open.version.viewNewest}>
              {`${tr('查看最新版')} · V${newest.revision}`}
            </Button>
          )}
          <div ref={body} className={styles.document} data-card-document>
            <ResultDocument
              workbench={workbench}
              result={shown}
              isLatest={!viewed}
              collapseBody={hasTalk}
              commentCount={comments.length}
              onJumpToDiscussion={hasTalk ? toDiscussion : undefined}
            />
          </div>
          {sharedDiscussion && (
            <Discussion
              ref={talk}
              open={open}
              onReply={reply}
              onVersion={(revision) => void view(revision)}
            />
          )}
        </div>
      </section>
      <footer ref={keepOrbAbove} className={styles.dock}>
        <TroubleLine open={open} />
        {sharedDiscussion && <CommentComposer open={open} editor={editor} />}
      </footer>
      <VersionHistory open={open} />
    </article>
  )
}
