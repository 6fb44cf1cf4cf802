/*
 * Pairs of actions in the workbench of a group, for tests of what the screen shows when one action
 * follows another. Each entry first builds a loaded workbench with `group`, then returns `first`
 * and `second`, which start the two actions, and `seen`, which reads the state at the moment it is
 * called. The two searches of an entry use different words, so that their results can be told
 * apart by the ids in `seen`.
 */
import { surroundingsOfPage } from '#im/data/surroundings.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { OpenResult } from '#workbench/results/detail/OpenResult.ts'
import { resultOpeningOf } from '#workbench/results/opening/ResultOpening.ts'
import { resultsOf } from '#workbench/results/Results.ts'
import { OpenTask } from '#workbench/tasks/detail/OpenTask.ts'
import { tasksOf } from '#workbench/tasks/Tasks.ts'
import { Workbench } from '#workbench/Workbench.ts'
import type { Somebody } from './testLine.ts'
import { noPause, type Sight } from './testSights.ts'

/**
 * The default covers a list that isn't there yet: `hits?.snapshot().comments` is undefined as long
 * as there are no hits, and gives an empty list of ids.
 */
const idsOf = (rows: readonly { id: string }[] = []) => rows.map(({ id }) => id)

/** A group at work, in which nobody waits for the last letter of a search. */
async function group({ ctl, order }: Somebody) {
  // The `clock` stands after the spread so that it replaces the one from the page's surroundings;
  // the other way round, the page's own clock would win.
  const bench = new Workbench(signedInTo(ctl), order('busyWorkbench').conv!, {
    ...surroundingsOfPage,
    clock: noPause,
  })
  // Both lists are loaded before anything is returned, because the entries below look up tasks and
  // results in the snapshots at once.
  const [results, tasks] = [resultsOf(bench), tasksOf(bench)]
  await Promise.all([results.loadResultList(), tasks.open.reload()])
  return { bench, results, tasks }
}

/** What is looked at one after the other in the workbench of a group. */
export const workSights: Record<string, (who: Somebody) => Promise<Sight>> = {
  async 'a search of what a group has done'(who) {
    const { done } = (await group(who)).tasks
    return {
      first: () => done.search('月报'),
      second: () => done.search('灯箱'),
      seen: () => idsOf(done.list.snapshot().rows),
    }
  },
  async 'a search of results'(who) {
    const { results } = await group(who)
    return {
      first: () => results.search('晨会'),
      second: () => results.search('巡店'),
      seen: () => idsOf(results.snapshot().results),
    }
  },
  async 'a search of what is said about a task'(who) {
    const { bench, tasks } = await group(who)
    const { id } = tasks.open.snapshot().rows.find(({ text }) => text === '写一封给供应商的邮件')!
    const { search } = new OpenTask(bench, id)
    return {
      first: () => search.search('中文'),
      second: () => search.search('月亮'),
      seen: () => idsOf(search.snapshot().found),
    }
  },
  async 'a search of what is said about a result'(who) {
    const { bench, results } = await group(who)
    const { search } = new OpenResult(bench, results.snapshot().results[0]!)
    return {
      first: () => search.search('下雨'),
      second: () => search.search('退款'),
      seen: () => idsOf(search.snapshot().hits?.snapshot().comments),
    }
  },
  async 'the film of a result'(who) {
    const { bench, results } = await group(who)
    const film = results.snapshot().results.find(({ kind }) => kind === 'video')!
    const opening = resultOpeningOf(bench)
    return {
      first: () => opening.open(film),
      second: opening.leave,
      // Here the second action undoes the first: `seen` gives the kind of what is open now,
      // 'video' for the film, and undefined when nothing is open.
      seen: () => opening.opened.snapshot().now?.what.kind,
    }
  },
}
