/*
 * Joins the discussion, search and note of one task, and keeps them current while it is followed.
 * Changes reach it from the discussion list, from workbench news and from a timer; each new list
 * state is passed on as a digest to the tasks store and as rows to the note. Its own store state
 * is just the mark on an entry that was led to. The function returned by `follow` has to be called
 * to end the subscriptions and the polling.
 */
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { entryFinder } from '../../discussion/entryFinder.ts'
import type { DiscussionMark } from '../../discussion/useReadingPlace.ts'
import type { Workbench } from '../../Workbench.ts'
import { replyActivityDigest } from '../replyActivityDigest.ts'
import { tasksOf } from '../Tasks.ts'
import { TaskDiscussion } from './TaskDiscussion.ts'
import { holdNote, type TaskNote, taskNote } from './TaskNote.ts'
import { TaskSearch } from './TaskSearch.ts'

const beatMs = 3000
const markedMs = 2200

/** A task that somebody looks at, with what is said about it. */
export class OpenTask extends Store<{ mark: DiscussionMark | undefined }> {
  readonly discussion: TaskDiscussion
  readonly search: TaskSearch
  readonly note: TaskNote
  readonly #polling: VisiblePolling
  readonly #find: (entry: string) => Promise<boolean>
  #unmark = () => {}

  constructor(
    readonly workbench: Workbench,
    readonly id: string,
  ) {
    super({ mark: undefined })
    const { api, surroundings } = workbench
    const { replies } = api.workbench
    // The task is looked up at each call, so the discussion gets the current record and not the
    // one from construction.
    this.discussion = new TaskDiscussion({ replies, id, task: () => tasksOf(workbench).find(id) })
    const { list, readOlder } = this.discussion
    this.#find = entryFinder({ readOlder, snapshot: list.snapshot })
    this.search = new TaskSearch(surroundings.clock, async (q) => (await replies(id, { q })).comments)
    this.note = taskNote(workbench, id)
    this.#polling = new VisiblePolling(this.#beat, beatMs, surroundings)
  }

  /** Follows what happens to it, until the answer is called. */
  follow = () => {
    const { news } = this.workbench
    const stops = [
      this.discussion.list.subscribe(this.#look),
      news.on(({ records }) => {
        // News without records still leads to a new read if the last one left an error.
        if (records || this.discussion.list.snapshot().error) void this.read()
      }),
      holdNote(this.workbench, this.id, this.note),
    ]
    const { tellError } = tasksOf(this.workbench)
    tellError('')
    void this.read()
    this.#polling.start()
    return () => {
      tellError('')
      this.#polling.stop()
      this.#unmark()
      for (const stop of stops) stop()
    }
  }

  read = async () => void (await Promise.all([this.discussion.read(), this.search.read()]))

  /** Leads to an entry, however far back it stands. */
  locate = async (id: string) => {
    this.search.choose(id)
    if (!(await this.#find(id))) return
    // The timer of an earlier hit has to go first. Otherwise a hit made 1500 ms after another
    // would lose its mark after 700 ms in place of the full 2200.
    this.#unmark()
    this.change({ mark: { id, kind: 'hit', scrolls: true } })
    const { clock } = this.workbench.surroundings
    this.#unmark = clock.after(markedMs, () => this.change({ mark: undefined }))
  }

  /** Work that came of the discussion soon answers there. */
  #beat = () => {
    const tasks = tasksOf(this.workbench)
    const digest = tasks.talk.snapshot().replyDigests.get(this.id)
    // Either source is enough: the task's own count of active follow-ups, or active ids in the
    // digest made from the replies. With neither, the beat asks for nothing.
    const isActive = (tasks.find(this.id)?.activeFollowups ?? 0) > 0 || (digest?.activeIds.length ?? 0) > 0
    return isActive ? this.discussion.follow() : undefined
  }

  #look = () => {
    const { isLoaded, rows } = this.discussion.list.snapshot()
    // Before the first load the rows say nothing about the task, and a digest of them would be
    // merged as if they did.
    if (!isLoaded) return
    const { find, talk } = tasksOf(this.workbench)
    const task = find(this.id)
    if (task) talk.mergeReplyDigest(this.id, replyActivityDigest(task, rows))
    this.note.look(rows)
  }
}
