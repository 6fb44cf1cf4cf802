import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { accountRelayKey } from '#relay/http/requests.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { AccountController } from '#relay/http/signIn.ts'
import { isRecord } from '#shared/records.ts'
import { type WorkbenchRequest, workbenchRequest } from './workbenchRequest.ts'

const kinds = ['approval', 'reply', 'mention'] as const
type Kind = (typeof kinds)[number]

/** Something happened to a result or task of a group; `seq` rises with each. */
export interface ResultNotification {
  seq: number
  kind: string
  conv: string
  origin?: { kind?: string }
}

interface ResultNotificationPage {
  notifications: readonly ResultNotification[]
  /** There may be more. */
  isFull: boolean
}

const texts: Record<'task' | 'result', { title: string } & Record<Kind, string>> = {
  task: {
    title: '工作台',
    approval: '有一项工作台任务等待你审批',
    reply: '你的工作台任务收到回复',
    mention: '你收到一项工作台任务指派',
  },
  result: {
    title: '群成果讨论',
    approval: '有一条成果请求等待你审批',
    reply: '你的成果评论收到回复',
    mention: '有人在成果讨论中提到了你',
  },
}

/** To be translated. */
export function resultNotificationText({ kind, origin }: Pick<ResultNotification, 'kind' | 'origin'>) {
  const { title, ...bodies } = texts[origin?.kind === 'group-workbench-task' ? 'task' : 'result']
  const known = kinds.find((name) => name === kind)
  return { title, body: known ? bodies[known] : '' }
}

const fullPage = 100

async function fetchResultNotifications(
  request: WorkbenchRequest,
  since = 0,
): Promise<ResultNotificationPage> {
  const path = `/app/im/results/notifications?since=${encodeURIComponent(since)}`
  const { notifications } = await request('GET', path)
  const rows = Array.isArray(notifications) ? notifications : []
  return {
    notifications: rows.filter(isRecord).map(({ seq, kind, conv, origin }) => ({
      seq: typeof seq === 'number' ? seq : Number.NaN,
      kind: String(kind),
      conv: String(conv),
      ...(isRecord(origin) && typeof origin.kind === 'string' && { origin: { kind: origin.kind } }),
    })),
    isFull: rows.length === fullPage,
  }
}

/**
 * Shows each notification once, in its order, and remembers how far it came across starts. Calls during a pass
 * lead to one more; a failure ends the pass.
 */
function resultNotificationPump(
  storage: KeyValueStore,
  accountKey: string,
  fetchPage: (since: number) => Promise<ResultNotificationPage>,
  handle: (notification: ResultNotification) => unknown,
  isCurrent: () => boolean,
) {
  const key = `im-result-notifications:${accountKey}`
  let running = false
  let again = false

  async function pass() {
    let last = Number(storage.get(key)) || 0
    const { isFull, notifications } = await fetchPage(last)
    for (const notification of notifications) {
      if (!isCurrent()) return
      const { seq } = notification
      if (!Number.isSafeInteger(seq) || seq <= last) throw new Error('Invalid result notification sequence')
      await handle(notification)
      last = seq
      storage.set(key, String(seq))
    }
    if (isFull) again = true
  }

  return async () => {
    if (!isCurrent()) return
    if (running) {
      again = true
      return
    }
    running = true
    try {
      do {
        again = false
        await pass()
      } while (again && isCurrent())
    } finally {
      running = false
    }
  }
}

interface Reader {
  /** Somebody still reads what is shown. */
  isWanted(): boolean
  show(notification: ResultNotification): unknown
}

/** Shows what is new for somebody whenever it is called. Each region has news and numbers of its own. */
export function resultNotifications(
  signIn: SignedIn<AccountController>,
  { isWanted, show }: Reader,
  storage: KeyValueStore = keyValue,
) {
  const { ctl, isCurrent } = signIn
  const request = workbenchRequest(signIn)
  const regionOfNow = () => accountRelayKey(ctl)
  const pumpFor = (region: string) => {
    const fetchPage = (since: number) => fetchResultNotifications(request, since)
    const isSame = () => isWanted() && isCurrent() && regionOfNow() === region
    return { region, run: resultNotificationPump(storage, region, fetchPage, show, isSame) }
  }
  let pump: ReturnType<typeof pumpFor> | undefined
  return async () => {
    // Before the relay is known, nobody can tell how far its news were shown.
    if (!ctl.httpAuth()) return
    if (pump?.region !== regionOfNow()) pump = pumpFor(regionOfNow())
    await pump!.run()
  }
}
