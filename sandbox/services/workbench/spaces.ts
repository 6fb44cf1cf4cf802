/*
 * Manages the spaces into which a group sorts its results and tasks, and tells how much each one
 * holds. Results and tasks carry the id of their space, and a work is found through the card it
 * belongs to. The counts aren't stored: spacesIn works them out through contentsOf for each
 * answer, so an order makes its change first and lists the spaces afterwards.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, object, oneOf, record, ShapeError, text } from '../../core/shape.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { choice, choose } from './choices.ts'
import type { GroupChat, Space } from './records.ts'
import { groupOf, newId, tell, workbenchOf } from './state.ts'
import { isLive } from './work.ts'

const longestName = 40
const icon = oneOf('briefcase', 'plane', 'compass', 'sparkles', 'rocket', 'home', 'code', 'book')

export const spaceEndpoints: Endpoints = {
  'GET /app/im/workbenches': signedIn({ query: object({ conv: text }) }, (visit) => ({
    workbenches: spacesIn(groupOf(visit, visit.query.conv)),
  })),
  'POST /app/im/workbenches': signedIn({ body: record }, (visit) => choose(visit, visit.body, 'op', orders)),

  /** Of all groups at once. One that has only its first space tells no spaces. */
  'GET /app/im/workbenches/overview': signedIn({}, ({ account, world }) => ({
    groups: chatsOf(world)
      .of(account)
      .filter((chat): chat is GroupChat => chat.group !== undefined)
      .map((chat) => {
        const spaces = spacesIn(chat)
        const sum = (count: 'openTaskCount' | 'resultCount' | 'runningCount') =>
          spaces.reduce((total, space) => total + space[count], 0)
        // The sums run over all spaces, so a group with a single space still has its counts
        // although its list is sent empty.
        return {
          conv: chat.id,
          title: chat.group.title,
          memberCount: chat.members.length,
          workbenches: spaces.length > 1 ? spaces : [],
          resultCount: sum('resultCount'),
          openTaskCount: sum('openTaskCount'),
          runningCount: sum('runningCount'),
        }
      }),
  })),
}

const named = object({ conv: text, name: text, icon })

const orders = {
  create: choice(named, (visit, { conv, icon, name }) => {
    const chat = groupOf(visit, conv)
    const now = visit.world.clock.now()
    // checkName throws before the push, so a refused name adds nothing.
    const space = { id: newId('ws'), name: checkName(name), icon, createdAt: now, updatedAt: now }
    workbenchOf(chat).spaces.push(space)
    tell(visit.world, chat, 'workbenches')
    // spacesIn keeps the stored order, which makes the space just pushed the last row, now with
    // its counts and position.
    const workbenches = spacesIn(chat)
    return { workbenches, workbench: workbenches.at(-1) }
  }),

  rename: choice(object({ conv: text, id: anyText, name: text, icon }), (visit, { conv, icon, id, name }) => {
    const chat = groupOf(visit, conv)
    const updatedAt = visit.world.clock.now()
    // spaceOf and checkName both run before Object.assign writes, so a refusal leaves the space as
    // it was. The stored object itself is changed and keeps its id and createdAt.
    Object.assign(spaceOf(visit, chat, id), { name: checkName(name), icon, updatedAt })
    tell(visit.world, chat, 'workbenches')
    return { workbenches: spacesIn(chat) }
  }),

  /** What it holds goes with it. */
  delete: choice(object({ conv: text, id: text }), (visit, { conv, id }) => {
    const chat = groupOf(visit, conv)
    // An unknown id is declined here, before anything is removed.
    const space = spaceOf(visit, chat, id)
    const bench = workbenchOf(chat)
    bench.spaces = bench.spaces.filter((other) => other !== space)
    bench.results = bench.results.filter(({ workbenchId }) => workbenchId !== id)
    // Tasks that are done stay on the bench with the id of the deleted space, and only open ones
    // are removed.
    bench.tasks = bench.tasks.filter(({ done, workbenchId }) => done || workbenchId !== id)
    tell(visit.world, chat, 'workbenches')
    return { workbenches: spacesIn(chat) }
  }),
}

function checkName(name: string) {
  // A name of blanks only fails too, since trimming changes it. The length is in UTF-16 units, so
  // a sign that needs two of them takes two of the 40.
  if (name !== name.trim() || name.length > longestName)
    throw new ShapeError(`body.name must be trimmed, of ${longestName} characters at most`)
  return name
}

export function spaceOf({ say }: SignedInVisit, chat: GroupChat, id: string) {
  const space = workbenchOf(chat).spaces.find((candidate) => candidate.id === id)
  if (!space) throw new Decline(404, say('工作台不存在', 'No such workbench'))
  return space
}

export function contentsOf(chat: GroupChat, { id }: Space) {
  const bench = workbenchOf(chat)
  const results = bench.results.filter(({ workbenchId }) => workbenchId === id)
  const tasks = bench.tasks.filter(({ workbenchId }) => workbenchId === id)
  // A work knows its card but not its space, so the ids of the space's results and tasks decide.
  // Works whose card has been deleted fall into no space and aren't counted.
  const cards = new Set([...results, ...tasks].map((card) => card.id))
  const works = bench.works.filter(({ cardId }) => cards.has(cardId))
  return {
    results,
    open: tasks.filter(({ done }) => !done),
    done: tasks.filter(({ done }) => done),
    running: works.filter(isLive),
    awaiting: works.filter(({ state }) => state === 'awaiting'),
  }
}

const spacesIn = (chat: GroupChat) =>
  workbenchOf(chat).spaces.map((space, position) => {
    // Done tasks are left out of openTaskCount, but a live work on one still adds to runningCount.
    const { open, results, running } = contentsOf(chat, space)
    return {
      ...space,
      conv: chat.id,
      isDefault: space.id === '',
      position,
      resultCount: results.length,
      openTaskCount: open.length,
      runningCount: running.length,
    }
  })
