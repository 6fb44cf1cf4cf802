/*
 * Ties together what belongs to one result that somebody looks at: its versions, discussion,
 * search, the comment being written and the actions, each with a store of its own. `follow` starts
 * it by subscribing to these and polling through `read`, at a pace that `#look` sets anew when the
 * discussion changes. `read` first finds out whether the relay offers discussions, then reads the
 * comments or only the result. Instances are kept by id for each workbench, so that unsent files
 * and running actions outlast a visit.
 */
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { entryFinder } from '../../discussion/entryFinder.ts'
import type { DiscussionMark } from '../../discussion/useReadingPlace.ts'
import type { DraftAttachment } from '../../files/draftAttachment.ts'
import type { ResultComment, WorkApproval } from '../../records/comment.ts'
import type { ResultCapabilities, WorkbenchResult } from '../../records/result.ts'
import { redactUrls } from '../../texts/redactUrls.ts'
import { workbenchTr } from '../../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'
import { CommentSearch } from './CommentSearch.ts'
import { CommentWriting } from './CommentWriting.ts'
import { DetailActs } from './DetailActs.ts'
import { DiscussionSync } from './DiscussionSync.ts'
import { discussionColleagues, discussionPresenceOf, RecentlyMentioned } from './discussionColleagues.ts'
import { readProblem } from './readProblem.ts'
import { ShownVersion } from './ShownVersion.ts'

const calmMs = 12_000
/** While somebody is at work. */
const busyMs = 3000
const freshMs = 1600
const hitMs = 2200

interface View extends ResultCapabilities {
  /** Why the relay didn't say what it offers. */
  error: string
  onlyAwaiting: boolean
  /** The discussion has been read at this visit. */
  isRead: boolean
  mark: DiscussionMark | undefined
}

/** What the relay offers, once it has said so. */
const offeredBy = perWorkbench((): { known?: ResultCapabilities } => ({}))

/** A result that somebody looks at, with its versions and what is said about it. */
export class OpenResult extends Store<View> {
  readonly id: string
  readonly version: ShownVersion
  readonly acts = new DetailActs()
  readonly discussion: DiscussionSync
  readonly search: CommentSearch
  readonly writing: CommentWriting
  readonly #mentioned: RecentlyMentioned
  readonly #polling: VisiblePolling
  readonly #find: (comment: string) => Promise<boolean>
  /**
   * Cancels the timer that takes the present mark away; does nothing until there has been a mark.
   */
  #unmark = () => {}
  #isShown = false
  /** An older relay has no discussions; nobody asks it all the time. */
  #hasNoDiscussion = false

  constructor(
    readonly workbench: Workbench,
    result: WorkbenchResult,
  ) {
    // If another result of this workbench has already learned of discussions, this one starts with
    // that answer. Otherwise both flags are false until `#hasDiscussion` has asked.
    const { known } = offeredBy(workbench)
    super({
      sharedDiscussion: known?.sharedDiscussion === true,
      commentAttachments: known?.commentAttachments === true,
      error: '',
      onlyAwaiting: false,
      isRead: false,
      mark: undefined,
    })
    const { api, surroundings } = workbench
    const { id } = result
    this.id = id
    const { clock, isHidden } = surroundings
    this.version = new ShownVersion(api.results, result)
    const { comments } = api.results
    this.discussion = new DiscussionSync({ comments, id, isHidden, sawRevision: this.version.sawRevision })
    this.#find = entryFinder({
      readOlder: this.discussion.readOlder,
      // A function, so that the finder sees the list as it stands after each `readOlder` and not
      // as it was at the start.
      snapshot: () => ({ ...this.discussion.snapshot(), rows: this.discussion.snapshot().comments }),
    })
    this.search = new CommentSearch(clock, (q) => new DiscussionSync({ comments, id, isHidden, q }))
    this.writing = new CommentWriting({
      workbench,
      id,
      acts: this.acts,
      shownRevision: () => shownResult(this.version.snapshot()).revision,
      readNew: this.discussion.read,
      // The search is closed first, so that the list can go back from the hits to the discussion,
      // where the new comment stands. A reply is scrolled to, a comment without a target is only
      // marked.
      onPosted: (comment, mentions) => {
        this.search.close()
        if (comment) {
          this.discussion.add(comment)
          this.#show({ id: comment.id, kind: 'fresh', scrolls: comment.targetId !== undefined })
        }
        this.#startedWork(mentions.flatMap((person) => (person.kind === 'ai' ? person.id : [])))
      },
    })
    this.#mentioned = new RecentlyMentioned(clock)
    this.#polling = new VisiblePolling(this.read, calmMs, surroundings)
  }

  /** Follows what happens to it, until the answer is called. */
  follow = () => {
    this.#isShown = true
    const { news } = this.workbench
    const open = openResultsOf(this.workbench)
    open.set(this.id, this)
    const stops = [
      this.discussion.subscribe(this.#look),
      this.#mentioned.subscribe(this.#look),
      this.writing.follow(),
      news.on(({ records }) => records && void this.read()),
    ]
    // Comments may be left from an earlier visit, so presence and pace are worked out once before
    // the polling starts, without waiting for a change.
    this.#look()
    this.#polling.start()
    return () => {
      // Set before anything else, so that a read which ends after somebody has left can't set
      // `isRead` again.
      this.#isShown = false
      this.change({ isRead: false })
      for (const stop of stops) stop()
      this.#polling.stop()
      this.#mentioned.clear()
      discussionPresenceOf(this.workbench).leave(this.id)
      // With files left or an action running the instance stays in the map, and the next visit
      // gets it back. Otherwise that visit starts with a new one.
      const { uploads } = this.writing.uploads.snapshot()
      if (uploads.length === 0 && !this.acts.snapshot().isBusy) open.delete(this.id)
    }
  }

  read = async () => {
    if (await this.#hasDiscussion()) {
      await Promise.all([this.discussion.read(), this.search.snapshot().hits?.read()])
      // A failed read doesn't reject but leaves its error in the snapshot, and while the page is
      // hidden `read` returns without asking. Hence the look at the snapshot before the discussion
      // counts as read.
      const { error, isLoading } = this.discussion.snapshot()
      if (this.#isShown && !isLoading && !error) this.change({ isRead: true })
    } else if (this.#hasNoDiscussion) await this.discussion.readResult()
  }

  /** Once more what went wrong. */
  retry = () => {
    this.acts.forgive()
    // Without this the relay would not be asked again whether it has discussions.
    this.#hasNoDiscussion = false
    return this.read()
  }

  /** Answers whether it is on screen now. */
  viewResultVersion = (revision: number): Promise<boolean> =>
    this.version.viewResultVersion(revision).catch((error: unknown) => {
      this.acts.tell(error)
      return false
    })

  decide = ({ colleagueId, taskId }: WorkApproval, approve: boolean) =>
    this.acts.runDetailAction(async () => {
      // Only an approval needs consent. Without it the action ends quietly and the relay hears
      // nothing.
      if (approve && !(await ensureAiConsent())) return
      const { decide } = this.workbench.api.results
      // Turns a failure into a value instead of throwing, because the read below has to happen in
      // either case to learn the real status.
      const problem = await decide(this.id, taskId, approve).then(
        ({ unavailable }) => unavailable && new Error(workbenchTr('审批已失效')),
        (error: unknown) => error,
      )
      await this.read()
      // It may have been done though the answer got lost, or by somebody else.
      if (problem && this.#statusOf(taskId) !== (approve ? 'approved' : 'denied')) throw problem
      // Also reached when the answer got lost but the approval now reads `approved`.
      if (approve) this.#startedWork([colleagueId])
    })

  send = async () => {
    await this.writing.send()
    await this.read()
    this.#tellLeft()
  }

  add = (files: readonly DraftAttachment[]) => this.#underWay().writing.add(files)

  record = async (recording: DraftAttachment) => {
    // Held across the waits, so that recording, read and late word concern the same instance even
    // if the map changes meanwhile.
    const open = this.#underWay()
    await open.writing.record(recording)
    await open.read()
    open.#tellLeft()
  }

  /** Whoever has left meanwhile doesn't see here that their comment hasn't arrived. */
  #tellLeft() {
    if (this.#isShown) return
    // After a visit `#look` no longer follows the discussion, so the writing is shown the latest
    // comments here, before its uploads are checked for errors.
    this.writing.look(this.discussion.snapshot().comments)
    const { problem } = this.acts.snapshot()
    const { uploads } = this.writing.uploads.snapshot()
    // A failed post goes before a failed upload. Problems of other actions, such as a decision,
    // have `wasPost` false and aren't told.
    const failure = problem?.wasPost ? problem.text : uploads.find(({ error }) => error)?.error
    if (failure && this.workbench.signIn.isCurrent())
      lateWord(redactUrls(this.version.snapshot().newest.title))(failure)
  }

  /** What was being said when somebody left comes in after that, and is found at their next visit. */
  #underWay() {
    // Leaving may have taken this instance out of the map, or a later visit may have put another
    // there. The one in the map wins; otherwise this one goes back in, so that `openResult` finds
    // it.
    const open = openResultsOf(this.workbench)
    const latest = open.get(this.id) ?? this
    open.set(this.id, latest)
    return latest
  }

  setOnlyAwaiting = (onlyAwaiting: boolean) => this.change({ onlyAwaiting })

  /** Leads from a search to where the comment stands. */
  locate = async ({ id }: Pick<ResultComment, 'id'>) => {
    // Search and filter go first, since either could keep the comment out of the list that is
    // scrolled.
    this.search.close()
    this.change({ onlyAwaiting: false })
    if (await this.#find(id)) this.#show({ id, kind: 'hit', scrolls: true })
  }

  async #hasDiscussion() {
    if (this.snapshot().sharedDiscussion) return true
    if (this.#hasNoDiscussion) return false
    try {
      const offered = await this.workbench.api.results.capabilities()
      // Only a yes is shared with the other results of the workbench. A no is remembered by this
      // instance alone.
      if (offered.sharedDiscussion) offeredBy(this.workbench).known = offered
      this.#hasNoDiscussion = !offered.sharedDiscussion
      this.change({ ...offered, error: '' })
      return offered.sharedDiscussion
    } catch (error) {
      this.change({ error: readProblem(error) })
      return false
    }
  }

  #look = () => {
    const { comments } = this.discussion.snapshot()
    const { poll, ...colleagues } = discussionColleagues(comments, this.#mentioned.snapshot().ids)
    discussionPresenceOf(this.workbench).tell({ resultId: this.id, ...colleagues })
    this.#polling.setInterval(poll ? busyMs : calmMs)
    this.writing.look(comments)
  }

  #startedWork(colleagues: readonly string[]) {
    if (colleagues.length === 0) return
    // `follow` has subscribed `#look` to this store, so presence and polling pace adapt while the
    // result is shown.
    this.#mentioned.add(colleagues)
    // With `records: false` the listener in `follow` doesn't read again.
    this.workbench.news.tell({ records: false, people: false })
  }

  /**
   * The hits are searched too, because an approval found there may stand on a page that the
   * discussion hasn't read. Undefined when neither has it, which `decide` takes as not done.
   */
  #statusOf = (taskId: string) =>
    [this.search.snapshot().hits, this.discussion]
      .flatMap((read) => read?.snapshot().comments ?? [])
      .flatMap(({ approvals }) => approvals)
      .find((approval) => approval.taskId === taskId)?.status

  #show(mark: DiscussionMark) {
    // The old timer would otherwise clear the new mark too early: a hit shown 1000 ms after a
    // fresh comment would lose its mark after 600 ms instead of 2200.
    this.#unmark()
    this.change({ mark })
    const ms = mark.kind === 'fresh' ? freshMs : hitMs
    this.#unmark = this.workbench.surroundings.clock.after(ms, () => this.change({ mark: undefined }))
  }
}

export const shownResult = ({
  newest,
  viewed,
}: Pick<ReturnType<ShownVersion['snapshot']>, 'newest' | 'viewed'>): WorkbenchResult => viewed ?? newest

/**
 * `openResult` only looks in here; entries are made by `follow` and `#underWay`.
 */
const openResultsOf = perWorkbench(() => new Map<string, OpenResult>())

/** What is left with files that nobody has sent yet is the same again when it is opened anew. */
export const openResult = (workbench: Workbench, result: WorkbenchResult) =>
  openResultsOf(workbench).get(result.id) ?? new OpenResult(workbench, result)
