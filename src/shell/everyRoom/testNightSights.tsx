/*
 * Lists sights that stay open overnight, with the steps that lead to them. Some are borrowed from
 * `nextThings`, and others first put something there: a message, a finished task or an
 * announcement. `isNewYear` sets apart those that change their words with the year alone.
 */
import { messagingFor } from '#im/data/Messaging.ts'
import type { Organisation } from '#oa/Organisation.ts'
import { tasksOf } from '#workbench/tasks/Tasks.ts'
import type { Workbench } from '#workbench/Workbench.ts'
import type { Step } from './testControls.ts'
import { nextThings } from './testNextThings.tsx'
import { chatTab, groupWorkbench, type Opens, office, once } from './testRooms.tsx'

interface NightSight {
  open: Opens
  steps?: readonly Step[]
  /** Only another year changes what it says. */
  isNewYear?: boolean
}

const announce = ({ ask, path }: Organisation) =>
  ask('POST', `${path}/announcements`, { body: { title: '团建', body: '周五下午' } })

/** What is new there is marked once, so it was read before. */
const chatWithLin: Opens = async (here) => {
  await here.order('message', { from: 'lin', text: '周六去吗？' })
  const draw = await chatTab(here)
  const { chats } = messagingFor(here.ctl)
  const { rows } = chats.snapshot()
  // Each chat is marked up to its own last message, and all of them before the page is handed
  // over. Otherwise a mark could still disappear while somebody looks.
  await Promise.all(rows.map(({ id, lastSeq }) => chats.markConversationRead(id, lastSeq)))
  return draw
}

async function doTask(workbench: Workbench) {
  const tasks = tasksOf(workbench)
  // Completing needs the id and the revision that creating gave back, so the two writes can't run
  // side by side.
  const { id, revision } = (await tasks.write({ op: 'create', text: '订帐篷' }))!
  await tasks.write({ op: 'complete', id, revision })
}

/** What people look at last in the evening, and first in the morning. */
export const nightSights: Record<string, NightSight> = {
  'the list of chats': { open: once(chatTab) },
  'a chat': { open: once(chatWithLin), steps: [/^林夏/] },
  'a note': nextThings['another note']!,
  'the comments on a result': nextThings['another result']!,
  'tasks that are done': { open: once(groupWorkbench(doTask)), steps: [/^任务/, /^已完成/] },
  'a list of approvals': { open: nextThings['another approval']!.open, steps: ['我发起的'], isNewYear: true },
  'the announcements': { open: once(office('ann', announce)), isNewYear: true },
}
