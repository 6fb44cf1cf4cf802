/*
 * Runs the call coordinator against a scripted computer and speech service and compares, step by
 * step, the exact lines that come out. `startCall` builds the fakes: whatever the coordinator
 * sends is written down, and whatever it waits for stays pending until the script settles it.
 * Small act builders describe what the user, the service or the computer does, and the table of
 * scripts strings them together. The tests after the table look at what the lines don't show well:
 * the count of open requests, questions asked one at a time, the written record and the limit on
 * ids.
 */
import { expect, test } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import type { CallServerFeature } from '#shared/calls/callFeatures.ts'
import { CallCoordinator } from './CallCoordinator.ts'
import type { CallTaskMessage } from './callMessages.ts'
import type { CallTaskRunRequest } from './coordinatorIo.ts'
import { callDeliveryId } from './deliveryRecords.ts'

/** The id of the message that carries a request into the session. */
const id = (callId: string) => callDeliveryId('call-1', callId)

/**
 * The conditions of one call. A script carries these fields beside its steps, and the runner
 * passes them on to `startCall`.
 */
interface Setup {
  /** An older computer, which gets each request as a run of its own. */
  old?: true
  /** A session that takes no texts into its running turn. */
  closed?: true
  /**
   * What the speech service understands; left out, all three are on. With `delivery` alone, a
   * covered request is told as done or failed and a withdrawn one as failed. With an empty list, a
   * result that nobody asked for gets no cue.
   */
  features?: CallServerFeature[]
}

/** A call whose computer and speech service do what a script says; all that they get is written down in short lines. */
function startCall({ old, closed, features = ['withdraw', 'covered', 'delivery'] }: Setup = {}) {
  const lines: string[] = []
  // Traces are kept apart from the lines, so that a trace event doesn't disturb the exact
  // comparison of a step.
  const traces: string[] = []
  // Time stands still unless a script moves it, so a time limit can't run out by chance on a slow
  // machine.
  const clock = new ManualClock()
  // Runs stay here in the order in which they began and are never removed. A script's run 2 is
  // therefore `runs[1]` to the end, even when run 1 is over.
  const runs: { tell(event: unknown): void; end(result: unknown): void; fail(error: Error): void }[] = []
  // Questions that the computer still has to answer, whether about taking a request back or about
  // putting text into a turn. Both kinds share this one list, so a script has to know which was
  // asked last.
  const asked: { resolve(reply: unknown): void; reject(error: Error): void }[] = []
  let isLive = true
  let ids = 0
  // A promise of `never` fits whatever reply type the coordinator expects, and the cast lets a
  // script resolve it with any value, including the bare strings and booleans that some scripts
  // send.
  const later = () =>
    new Promise<never>((resolve, reject) => asked.push({ resolve: resolve as () => void, reject }))
  const coordinator = new CallCoordinator(
    'call-1',
    {
      live: () => isLive,
      signal: (message) => lines.push(lineOf(message)),
      toolResult: (callId, text, status) => lines.push(`answer ${callId} ${status}: ${text}`),
      // This answer is what makes the computer an older one; the scripts for it then expect plain
      // prompts without a message id.
      hostTakesDelivery: () => !old,
      // The header is appended as JSON without its quotes, so a follow-up with task 2 about task 1
      // reads `还有明天的 {task:2,about:1}` in the expected lines.
      prompt: (question, header) =>
        `${question}${header ? ` ${JSON.stringify(header).replaceAll('"', '')}` : ''}`,
      run: ({ prompt, clientMessageId }: CallTaskRunRequest, tell) => {
        lines.push(`run: ${prompt}${clientMessageId ? ` as ${clientMessageId}` : ''}`)
        // The executor runs synchronously, so the entry is in `runs` as soon as `run` returns. The
        // promise stays pending until `ends` or `breaks` settles it.
        return new Promise((end, fail) => runs.push({ tell, end, fail }))
      },
      abort: (runId) => lines.push(`abort ${runId}`),
      withdrawDelivery: (deliveryId) => {
        lines.push(`take back ${deliveryId}`)
        // Nothing comes back until a script replies, which leaves room for events that arrive
        // between the question and its answer.
        return later()
      },
      ...(!closed && {
        // With `closed` the spread adds nothing and the method is absent altogether, which differs
        // from a method that answers `false`. In both cases the follow-up becomes a request of its
        // own.
        legacyInsert: (text: string) => {
          lines.push(`insert: ${text}`)
          return later()
        },
      }),
      // Counted ids make the expected lines predictable: the first run of a call that is stopped
      // shows up as `abort id-1`.
      newId: () => `id-${++ids}`,
      trace: (event) => traces.push(event),
      resultCue: (task, outcome) => lines.push(`cue #${task} ${outcome}`),
    },
    { clock },
  )
  // The features are in place before the first act, so no request is handled without them.
  coordinator.setFeatures(new Set(features))
  return {
    coordinator,
    clock,
    runs,
    asked,
    traces,
    // The line is marked dead before the coordinator is told, so `live` already answers `false`
    // while it cleans up. The abort of a running task is still expected after that.
    hangUp() {
      isLive = false
      coordinator.hangUp()
    },
    // Takes the lines out as it returns them, so the next look shows just what was added since.
    said: () => lines.splice(0),
  }
}

/**
 * Writes a message as one line. Parts that are missing leave no trace in it, which keeps the
 * expectations short but also means that a field not named here isn't checked.
 */
function lineOf(message: CallTaskMessage) {
  switch (message.t) {
    case 'taskAccepted':
      return `accepted ${message.callId} as #${message.task}${message.queued ? ', queued' : ''}`
    case 'taskDelivery': {
      const { task, state, into, ahead } = message
      // `ahead` is compared with `undefined` because 0 is a real place in the queue and has to
      // read as `behind 0`. For `into` a truth test will do, as tasks are numbered from 1.
      return `#${task} ${state}${into ? ` into #${into}` : ''}${ahead === undefined ? '' : ` behind ${ahead}`}`
    }
    case 'taskWaiting':
      return `${message.callId} waits`
    case 'announce':
      return `announce #${message.task} ${message.outcome}: ${message.text}`
    case 'ledger':
      // One group of words for each entry, in the order of the ledger. An entry that is done, was
      // read and whose withdrawal was read as well becomes `done read told read`; absent parts are
      // filtered out.
      return `ledger: ${message.entries
        .map(({ status, delivery, started, withdrawTold }) =>
          [status, delivery, started && 'started', withdrawTold && `told ${withdrawTold}`]
            .filter(Boolean)
            .join(' '),
        )
        .join(', ')}`
  }
}

type Call = ReturnType<typeof startCall>
/**
 * Something that happens in a call. Acts are built before any call exists and get theirs when they
 * run, so they must keep no state of their own. The result is `unknown` because the runner ignores
 * it.
 */
type Act = (call: Call) => unknown

/**
 * `about` is the number of the task that the request follows up; without it the request stands
 * alone.
 */
const ask =
  (callId: string, question: string, about?: number): Act =>
  ({ coordinator }) =>
    coordinator.ask(callId, question, about)
/**
 * Without a task number the wish is ambiguous, and with an empty message there is nothing to pass
 * on to work that has begun. Scripts leave out the one or blank the other to reach those answers.
 */
const takeBack =
  (callId: string, task?: number, message = '算了'): Act =>
  ({ coordinator }) =>
    coordinator.withdraw(callId, task, message)
/**
 * The service confirms that it has the answer. The cue for a result waits for this, or follows at
 * once when the confirmation came before the result.
 */
const ack =
  (callId: string): Act =>
  ({ coordinator }) =>
    coordinator.ack(callId)
const tells =
  (run: number, ...events: unknown[]): Act =>
  ({ runs }) => {
    // Run numbers count from 1. Several events are told in one go, with no pause between them, so
    // the coordinator can't rely on finishing asynchronous work after each.
    for (const event of events) runs[run - 1]!.tell(event)
  }
/**
 * Without a result the coordinator has to go by the events told before. A run that ends with
 * neither is expected to fail, because nothing showed that the computer took the message.
 */
const ends =
  (run: number, result?: unknown): Act =>
  ({ runs }) =>
    runs[run - 1]!.end(result)
/**
 * A string is wrapped in a plain `Error`, while an error is passed on untouched, so that its class
 * survives: `RelayLinkError` leads to another answer than an ordinary failure.
 */
const breaks =
  (run: number, reason: string | Error): Act =>
  ({ runs }) =>
    runs[run - 1]!.fail(typeof reason === 'string' ? new Error(reason) : reason)
/** The computer's answer to what it was asked last. */
const replies =
  (reply: unknown): Act =>
  ({ asked }) => {
    // Takes the newest question. When texts for c and then d are waiting, the first reply goes to
    // d and the second to c. A reply with no open question throws and fails the script.
    const question = asked.pop()!
    reply instanceof Error ? question.reject(reply) : question.resolve(reply)
  }
/**
 * A result that comes apart from any run. `key` identifies it, and telling the same key again is
 * expected to say nothing. `callIds` are ids of messages that it answers too, and `requeued` those
 * that were put back unread.
 */
const result =
  (
    key: string,
    text: string,
    callIds?: string[],
    outcome: 'done' | 'failed' = 'done',
    requeued?: string[],
  ): Act =>
  ({ coordinator }) =>
    coordinator.announce(key, text, outcome, callIds, requeued)
/**
 * A receipt for messages that were read. In the scripts `own` marks a message that began a turn
 * itself, as opposed to one read within another turn.
 */
const reads =
  (callIds: string[], options?: { own?: true; requeued?: string[] }): Act =>
  ({ coordinator }) =>
    coordinator.read(callIds, options)
/**
 * Moves the manual clock without real waiting. The script about a late answer moves 7999 ms in
 * silence and then 1 ms more, which pins the limit at exactly 8000 ms.
 */
const waits =
  (ms: number): Act =>
  ({ clock }) =>
    clock.advance(ms)
const hangUp: Act = (call) => call.hangUp()

/**
 * Goes into the events of a computer that knows messages by their ids. The scripts for an older
 * computer send `run-start` without it, and no `started` message is expected there.
 */
const marked = { callDelivery: 1 }
const starts = { type: 'run-start', ...marked }
/**
 * The text of a turn, in the shape of a finished assistant message. It produces no line when it is
 * told; the answer comes when the run ends, so an interruption in between can still discard it.
 */
const answers = (text: string) => ({
  type: 'message-stop',
  message: { role: 'assistant', content: [{ type: 'text', text }] },
})
/**
 * `ahead` may stay undefined, and the line then has no `behind` part.
 */
const queued = (callId: string, ahead?: number) => ({ type: 'queued', id: id(callId), ahead, ...marked })
const inserted = (callId: string) => ({ type: 'inserted', id: id(callId), ...marked })
/**
 * Told by the turn that takes the message in, whereas `inserted` is told by the run that carried
 * the message. One request can thus be reported from two runs, in either order.
 */
const joins = (callId: string) => ({ type: 'user-inserted', message: { id: id(callId) } })

const lineLost = new RelayLinkError('连接已断开')
/**
 * The answer expected when the line is lost. It replaces the error's own words, because the work
 * may still be going on at the computer.
 */
const mayGoOn = '没等到那台电脑的回话,这件事可能还在办;办没办成,看对话里的结果'

/** One request that waits in the session's queue, its run already over. */
const queuedRequest: Act[] = [ask('a', '查天气'), tells(1, queued('a', 1)), ends(1)]
/** One request that an older computer works on. */
const startedRequest: Act[] = [ask('a', '查天气'), tells(1, { type: 'run-start' })]

/**
 * One row of the table. `name` becomes the title of the test.
 */
interface Script extends Setup {
  name: string
  /** What has happened before, without a look at it. */
  before?: Act[]
  /**
   * An act and then the exact lines that it must cause, in order. An act without lines is a check
   * too: it must cause nothing, as when a request or a result is told a second time.
   */
  steps: [act: Act, ...said: string[]][]
}

/**
 * Every row starts with a fresh call, so task numbers begin at 1 and rows don't depend on each
 * other. Requests are named by letters and wishes to take something back mostly by w, x, y and z.
 * Several rows repeat one story with two events swapped, such as a result that comes before or
 * after the computer's answer to a withdrawal; the differing lines are the point of those rows, so
 * a change of order there is a change of behaviour.
 */
const scripts: Script[] = [
  {
    name: 'a turn of its own answers a request',
    steps: [
      [ask('a', '查天气'), 'accepted a as #1', 'ledger: running', `run: 查天气 {task:1} as ${id('a')}`],
      [tells(1, starts), '#1 started', 'ledger: running started'],
      [tells(1, { type: 'call-waiting' }), 'a waits'],
      [tells(1, answers('晴天'))],
      [ends(1), 'answer a done: 晴天', 'ledger: done'],
      [ack('a'), 'cue #1 done'],
    ],
  },
  {
    name: 'a request that was acknowledged before is cued at once',
    before: [ask('a', '查天气'), tells(1, starts, answers('晴天')), ack('a')],
    steps: [[ends(1), 'answer a done: 晴天', 'cue #1 done', 'ledger: done']],
  },
  {
    name: 'nothing is run for an empty request',
    steps: [[ask('a', ' '), 'answer a failed: 我这次没拿到结果，还不能确认。']],
  },
  {
    name: 'the same request told twice is done once',
    before: [ask('a', '查天气')],
    steps: [[ask('a', '查天气')]],
  },
  {
    name: 'one result answers a folded and a queued request',
    before: [ask('a', '查天气'), tells(1, starts)],
    steps: [
      [
        ask('b', '还有明天的', 1),
        'accepted b as #2',
        'ledger: running started, running',
        `run: 还有明天的 {task:2,about:1} as ${id('b')}`,
      ],
      [tells(2, inserted('b')), '#2 folded into #1', 'ledger: running started, running folded'],
      [ends(2)],
      [
        ask('c', '订票'),
        'accepted c as #3',
        'ledger: running started, running folded, running',
        `run: 订票 {task:3} as ${id('c')}`,
      ],
      [
        tells(3, queued('c', 0)),
        '#3 queued behind 0',
        'ledger: running started, running folded, running queued',
      ],
      [ends(3)],
      [
        result(id('b'), '都办好了', [id('c'), id('b')]),
        'answer c covered: #3「订票」并进 #2 一起办完了,结果就是 #2 那条。',
        'answer b done: 都办好了',
        'ledger: running started, done read, done read',
      ],
      [result(id('b'), '都办好了')],
      [ack('b'), 'cue #2 done'],
      [ack('c')],
    ],
  },
  {
    name: 'a service that knows no covered requests hears their outcome',
    features: ['delivery'],
    before: [ask('a', '查天气'), tells(1, queued('a')), ask('b', '订票'), tells(2, queued('b'))],
    steps: [
      [
        result('other', '没网', [id('a'), id('b')], 'failed'),
        'answer b failed: #2「订票」并进 #1,和 #1 一起没办成。',
        'answer a failed: 没网',
        'ledger: failed read, failed read',
      ],
    ],
  },
  {
    name: 'what was read in a turn is answered by it; what was put back is queued again',
    before: [
      ask('a', '查天气'),
      tells(1, starts),
      ask('b', '订票'),
      tells(2, inserted('b')),
      ends(2),
      ask('c', '写信'),
      tells(3, inserted('c')),
      ends(3),
    ],
    steps: [
      [
        tells(1, { type: 'call-read', ids: [id('b')], requeued: [id('c')], ...marked }),
        'ledger: running started, running read, running folded',
      ],
      [tells(1, answers('晴天'))],
      [
        ends(1),
        'answer b covered: #2「订票」并进 #1 一起办完了,结果就是 #1 那条。',
        'ledger: done, done read, running queued',
        'answer a done: 晴天',
        'ledger: done, done read, running queued',
      ],
    ],
  },
  {
    name: 'what a turn took in and never read is queued again at its end',
    before: [
      ask('a', '查天气'),
      ask('b', '订票'),
      tells(2, inserted('b')),
      ends(2),
      tells(1, starts, joins('b')),
      ask('c', '写信'),
      tells(3, inserted('c')),
      ends(3),
      ask('d', '买花'),
      tells(4, inserted('d')),
      ends(4),
    ],
    steps: [
      [
        tells(1, { type: 'delivery-consumed', id: id('d') }),
        'ledger: running started, running folded, running folded, running read',
      ],
      [tells(1, answers('晴天'))],
      [
        ends(1, { ok: true, callIds: [id('d')], ...marked }),
        'answer d covered: #4「买花」并进 #1 一起办完了,结果就是 #1 那条。',
        'ledger: done, running queued, running queued, done read',
        'answer a done: 晴天',
        'ledger: done, running queued, running queued, done read',
      ],
    ],
  },
  {
    name: 'a result that nobody asked for becomes a task, once',
    steps: [
      [result('job-1', '备份好了'), 'announce #1 done: 备份好了', 'cue #1 done'],
      [result('job-1', '备份好了')],
      [
        result('job-2', '磁盘满了', [], 'failed'),
        'announce #2 failed: 有一件后台的事没办成:磁盘满了',
        'cue #2 failed',
      ],
    ],
  },
  {
    name: 'such a result can come from a turn that left requests unread',
    before: [ask('a', '查天气'), tells(1, inserted('a')), ends(1)],
    steps: [
      [
        result('job', '备份好了', [], 'done', [id('a')]),
        'ledger: running queued',
        'announce #2 done: 备份好了',
        'cue #2 done',
      ],
    ],
  },
  {
    name: 'a service without features gets no cue for it',
    features: [],
    steps: [[result('job-1', '备份好了'), 'announce #1 done: 备份好了']],
  },
  {
    name: 'a read receipt shows that work has begun, whatever comes late',
    before: [ask('a', '查天气')],
    steps: [
      [reads([id('a')], { own: true }), 'ledger: running read started'],
      [reads([id('a')])],
      [tells(1, queued('a')), '#1 queued', 'ledger: running read started'],
      [ends(1)],
      [reads([], { requeued: [id('a')] })],
      [
        ask('b', '订票'),
        'accepted b as #2',
        'ledger: running read started, running',
        `run: 订票 {task:2} as ${id('b')}`,
      ],
      [tells(2, inserted('b')), '#2 folded into #1', 'ledger: running read started, running folded'],
    ],
  },
  {
    name: 'a run that breaks off says why',
    before: [ask('a', '查天气')],
    steps: [[breaks(1, '电脑离线'), 'answer a failed: 电脑离线', 'ledger: failed']],
  },
  {
    name: 'a run whose line is lost may go on, which isn’t called a failure',
    before: [ask('a', '查天气'), tells(1, starts)],
    steps: [[breaks(1, lineLost), `answer a failed: ${mayGoOn}`, 'ledger: failed']],
  },
  {
    name: 'a run that breaks off after its result was told changes nothing',
    before: [
      ask('a', '查天气'),
      tells(1, starts),
      ask('b', '订票'),
      tells(2, queued('b')),
      ends(2),
      tells(1, { type: 'call-read', ids: [id('b')], ...marked }),
      result(id('a'), '晴天'),
    ],
    steps: [
      [breaks(1, '电脑端长时间无响应'), 'ledger: done read, running read'],
      [ack('a'), 'cue #1 done'],
    ],
  },
  {
    name: 'nor does one that says too late where its message went',
    before: [ask('a', '查天气'), result(id('a'), '晴天')],
    steps: [[tells(1, queued('a'))], [ends(1)]],
  },
  {
    name: 'an interrupted run has no answer, whatever it wrote',
    before: [ask('a', '查天气'), tells(1, starts, answers('我看看'), { type: 'aborted' })],
    steps: [[ends(1), 'answer a failed: 这一轮被中断了,没拿到结果', 'ledger: failed']],
  },
  {
    name: 'a computer that never knew the message for a call’s',
    before: [ask('a', '查天气')],
    steps: [[ends(1), 'answer a failed: 那台电脑没有确认收到这句,这次没拿到结果', 'ledger: failed']],
  },
  {
    name: 'a queued request is taken back',
    before: queuedRequest,
    steps: [
      [takeBack('w', 1), `take back ${id('a')}`],
      [
        replies({ outcome: 'withdrawn' }),
        'answer a withdrawn: #1「查天气」还没被读到,已撤下,不会做。',
        'ledger: withdrawn queued',
        'answer w done: #1 还没被读到,已撤下,不会做。',
      ],
      [takeBack('x', 1), 'answer x done: #1 已经撤下了,不会做。'],
      [result(id('a'), '晴天')],
    ],
  },
  {
    name: 'a service that knows nothing taken back hears of a failure',
    features: ['delivery'],
    before: [...queuedRequest, takeBack('w', 1)],
    steps: [
      [
        replies('withdrawn'),
        'answer a failed: #1「查天气」还没被读到,已撤下,不会做。',
        'ledger: withdrawn queued',
        'answer w done: #1 还没被读到,已撤下,不会做。',
      ],
    ],
  },
  {
    name: 'the computer says too late that it took the request back',
    before: [...queuedRequest, takeBack('w', 1)],
    steps: [
      [waits(7999)],
      [waits(1), 'answer w done: 问不到那台电脑,#1 撤不撤得下不知道;要停得在聊天里停。'],
      [
        replies({ outcome: 'withdrawn' }),
        'answer a withdrawn: #1「查天气」还没被读到,已撤下,不会做。',
        'ledger: withdrawn queued',
      ],
    ],
  },
  {
    name: 'the computer says too late that the request was read',
    before: [...queuedRequest, takeBack('w', 1), waits(8000)],
    steps: [
      [replies({ outcome: 'read' })],
      [result(id('a'), '晴天'), 'answer a done: 晴天', 'ledger: done read'],
    ],
  },
  {
    name: 'somebody takes a queued request back at the computer',
    before: [ask('a', '查天气'), tells(1, queued('a'), { type: 'delivery-withdrawn', id: id('a') })],
    steps: [
      [ends(1), 'answer a withdrawn: #1「查天气」还没被读到,已撤下,不会做。', 'ledger: withdrawn queued'],
    ],
  },
  {
    name: 'its run says so before the computer answers the question about it',
    before: [ask('a', '查天气'), tells(1, queued('a')), takeBack('w', 1)],
    steps: [
      [tells(1, { type: 'delivery-withdrawn', id: id('a') })],
      [
        replies(new Error('offline')),
        'answer a withdrawn: #1「查天气」还没被读到,已撤下,不会做。',
        'ledger: withdrawn queued',
        'answer w done: #1 还没被读到,已撤下,不会做。',
      ],
    ],
  },
  {
    name: 'what was taken back too late and came to nothing isn’t told',
    before: [ask('a', '查天气'), takeBack('w', 1), replies('withdrawn'), tells(1, starts)],
    steps: [[breaks(1, '没网'), 'ledger: withdrawn']],
  },
  {
    name: 'a request that was done meanwhile is told at once, and gets the word afterwards',
    before: [...queuedRequest, takeBack('w', 1)],
    steps: [
      [result(id('a'), '晴天'), 'answer a done: 晴天', 'ledger: done read'],
      [
        replies('unknown'),
        'accepted w as #2',
        'ledger: done read, running',
        `run: 算了 {task:2,withdraws:1} as ${id('w')}`,
      ],
      [
        tells(2, starts),
        '#2 started',
        'ledger: done read told read, running started',
        'ledger: done read told read, running started',
      ],
    ],
  },
  {
    name: 'whoever hangs up while a request is being taken back sends nothing more',
    before: [...queuedRequest, takeBack('w', 1), takeBack('x', 1)],
    steps: [[hangUp], [replies({ outcome: 'read' })]],
  },
  {
    name: 'a request that was read already gets the word as a new task',
    before: [...queuedRequest, takeBack('w', 1, '别查了')],
    steps: [
      [
        replies({ outcome: 'read' }),
        'accepted w as #2',
        'ledger: running queued, running',
        `run: 别查了 {task:2,withdraws:1} as ${id('w')}`,
      ],
      [tells(2, inserted('w')), '#2 folded', 'ledger: running queued told unread, running folded'],
      [ends(2)],
      [reads([id('w')]), 'ledger: running queued told read, running read started'],
      [
        result(id('a'), '已停', [id('w')]),
        'answer w covered: #2「别查了」并进 #1 一起办完了,结果就是 #1 那条。',
        'answer a done: 已停',
        'ledger: done read told read, done read',
      ],
    ],
  },
  {
    name: 'a run that ends while its request is being taken back waits for the computer',
    before: [ask('a', '查天气'), tells(1, starts, answers('晴天')), takeBack('w', 1)],
    steps: [
      [ends(1)],
      [
        replies({ outcome: 'withdrawn' }),
        'answer a withdrawn: #1「查天气」还没被读到,已撤下,不会做。',
        'ledger: withdrawn',
        'announce #1 done: #1「查天气」撤下时那台电脑已经开始办了,还是办完了:晴天',
        'cue #1 done',
        'ledger: done',
        'answer w done: #1 还没被读到,已撤下,不会做。',
      ],
    ],
  },
  {
    name: 'a failure waits as well, and is told when the computer has nothing taken back',
    before: [...queuedRequest, takeBack('w', 1, '')],
    steps: [
      [result(id('a'), '没网', [], 'failed')],
      [
        replies(new Error('offline')),
        'answer a failed: 没网',
        'ledger: failed read',
        'answer w done: 问不到那台电脑,#1 撤不撤得下不知道;要停得在聊天里停。',
      ],
    ],
  },
  {
    name: 'two wishes to take back one request come one after the other',
    before: [...queuedRequest, takeBack('w', 1)],
    steps: [
      [takeBack('x', 1)],
      [
        replies({ outcome: 'withdrawn' }),
        'answer a withdrawn: #1「查天气」还没被读到,已撤下,不会做。',
        'ledger: withdrawn queued',
        'answer w done: #1 还没被读到,已撤下,不会做。',
        'answer x done: #1 已经撤下了,不会做。',
      ],
    ],
  },
  {
    name: 'what can’t be taken back changes nothing',
    before: [result('job', '备份好了'), ask('a', '查天气'), tells(1, starts, answers('晴天')), ends(1)],
    steps: [
      [takeBack('w'), 'answer w done: 没说撤回第几件,这通电话里的事都还照常办。'],
      [takeBack('x', 7), 'answer x done: 这通电话里没有 #7。'],
      [takeBack('y', 1), 'answer y done: #1 是后台送来的结果,不是这通电话里交办的事,没有可撤的。'],
      [takeBack('z', 2, ' '), 'answer z done: 没说要对 #2 说什么,这句没送过去。'],
    ],
  },
  {
    name: 'an older computer gets one run for each request',
    old: true,
    steps: [
      [ask('a', '查天气'), 'accepted a as #1', 'ledger: running', 'run: 查天气'],
      [ask('b', '订票', 1), 'accepted b as #2, queued', 'ledger: running, running', 'run: 订票'],
      [tells(1, { type: 'run-start' }), 'ledger: running started, running'],
      [ends(1, { ok: false, error: '没额度了' }), 'answer a failed: 没额度了', 'ledger: failed, running'],
    ],
  },
  {
    name: 'an older computer takes a follow-up into the running turn',
    old: true,
    before: startedRequest,
    steps: [
      [ask('b', '查上海的', 1), 'insert: 查上海的'],
      [
        replies(true),
        'ledger: running started',
        'answer b done: 这句已送到正在办的 #1 那一轮,它下一步会看到。',
      ],
      [ask('c', '查北京的', 1), 'insert: 查北京的'],
      [ask('d', '查广州的', 1), 'insert: 查广州的'],
      [replies(lineLost), `answer d failed: ${mayGoOn}`],
      [replies(false), 'accepted c as #2, queued', 'ledger: running started, running', 'run: 查北京的'],
    ],
  },
  {
    name: 'where nothing can be put into a turn, a follow-up is a request of its own',
    old: true,
    closed: true,
    before: startedRequest,
    steps: [
      [
        ask('b', '查上海的', 1),
        'accepted b as #2, queued',
        'ledger: running started, running',
        'run: 查上海的',
      ],
      [takeBack('w', 1), 'answer w done: #1 已经在办,那台电脑的版本旧,你的话送不进那一轮;要停得在聊天里停。'],
    ],
  },
  {
    name: 'an older computer stops what hasn’t begun',
    old: true,
    before: [ask('a', '查天气')],
    steps: [
      [takeBack('w', 1), 'ledger: withdrawn', 'abort id-1', 'answer w done: #1 还没开始,已撤下,不会做。'],
      [
        ends(1, { ok: true, outcome: 'cancelled' }),
        'answer a withdrawn: #1「查天气」还没被读到,已撤下,不会做。',
      ],
    ],
  },
  {
    name: 'an older computer hears the word in the running turn',
    old: true,
    before: startedRequest,
    steps: [
      [takeBack('v', 1, ''), 'answer v done: 没说要对 #1 说什么,这句没送过去;#1 照常在办。'],
      [takeBack('w', 1, '别查了'), 'insert: 别查了'],
      [
        replies(true),
        'ledger: running started told unread',
        'answer w done: #1 已经在办,你的话已插进那一轮,它下一步会看到;它的回话出来会念。',
      ],
      [takeBack('x', 1, '停'), 'insert: 停'],
      [
        replies(new Error('offline')),
        'ledger: running started told unread',
        'answer x done: #1 已经在办,你的话没能送进那一轮;要停得在聊天里停。',
      ],
    ],
  },
  {
    name: 'after hanging up nothing is said any more',
    before: [ask('a', '查天气'), tells(1, starts)],
    steps: [
      [hangUp, 'abort id-1'],
      [tells(1, answers('晴天'))],
      [ends(1)],
      [ask('b', '订票')],
      [takeBack('w', 1)],
      [reads([id('a')])],
      [result('job', '备份好了')],
    ],
  },
]

// What is left after `before` and `steps` goes to `startCall`. The name goes along unused, and a
// missing `features` lets the default apply.
test.each(scripts)('$name', async ({ before = [], steps, ...setup }) => {
  const call = startCall(setup)
  for (const act of before) {
    // The promise of an act isn't awaited, because it may stay open until a later step ends the
    // run or answers the question. Waiting for it here would hang the script.
    void act(call)
    // Lets the pending promise callbacks finish, so that the next act meets a coordinator at rest.
    await settled()
  }
  // Throws away what the preparation caused, or its lines would be counted as part of the first
  // step.
  call.said()
  for (const [act, ...said] of steps) {
    void act(call)
    await settled()
    // The whole list is compared, so a line too many, a missing one or a changed order fails the
    // step.
    expect(call.said()).toEqual(said)
  }
})

// Follows the count from 2 to 0: the acknowledgement of a closes one request, and the failure of
// b's run closes the other, though b was never acknowledged.
test('a request is open until the service or its answer closes it', async () => {
  const { coordinator, runs } = startCall()
  void coordinator.ask('a', '查天气')
  void coordinator.ask('b', '订票')
  expect(coordinator.openCalls()).toBe(2)
  coordinator.ack('a')
  expect(coordinator.openCalls()).toBe(1)
  // The run is taken without a pause after `ask`, so the test relies on `ask` starting it
  // synchronously.
  runs[1]!.fail(new Error('offline'))
  await settled()
  expect(coordinator.openCalls()).toBe(0)
})

// An acknowledgement that comes early must not close a request for good. Both are confirmed while
// the question is open, which brings the count to 0.
test('a request that was acknowledged while the computer was still being asked is open again once it is worked on', async () => {
  const { coordinator, asked } = startCall()
  void coordinator.ask('a', '查天气')
  void coordinator.withdraw('w', 1, '算了')
  coordinator.ack('a')
  coordinator.ack('w')
  expect(coordinator.openCalls()).toBe(0)
  // The computer doesn't know the message, so the withdrawal isn't settled by this reply and work
  // on it begins. That brings the count back to 1.
  asked[0]!.resolve('unknown')
  await settled()
  expect(coordinator.openCalls()).toBe(1)
})

// Three wishes for one task must not become three questions at once, which a slow computer would
// have to answer side by side.
test('whoever wants a task back three times asks a slow computer once at a time', async () => {
  const { coordinator, asked, said } = startCall()
  void coordinator.ask('a', '查天气')
  for (const callId of ['w1', 'w2', 'w3']) void coordinator.withdraw(callId, 1, '别查了')
  await settled()
  expect(asked).toHaveLength(1)
  // A refused question settles the first wish alone; the next one asks again, which makes 2
  // questions.
  asked[0]!.reject(new Error('busy'))
  await settled()
  expect(asked).toHaveLength(2)
  asked[1]!.resolve('withdrawn')
  await settled()
  // The second question succeeded, so the third wish finds the task withdrawn and needs no
  // question. The total stays at 2.
  expect(asked).toHaveLength(2)
  // Nor may the words of a wish reach the computer as a new task once the task has been taken
  // back.
  expect(said().filter((line) => line.startsWith('run: 别查了'))).toEqual([])
})

// One task waits in the queue and the other has begun, and the record has to tell them apart. The
// comparison covers all lines, so it also shows that the announced result isn't listed among them.
test('the record tells what the caller hasn’t heard', async () => {
  const { coordinator, runs } = startCall()
  void coordinator.ask('a', '查天气')
  runs[0]!.tell(queued('a'))
  void coordinator.ask('b', '订票')
  // The record names the last step of a running task, here from the tool's name: `browser` comes
  // out as 操作浏览器.
  runs[1]!.tell({ type: 'tool-call', block: { name: 'browser' } })
  coordinator.announce('job', '备份好了', 'done')
  expect(coordinator.record().split('\n')).toEqual([
    '电话里没来得及播报的事项:',
    '#1 查天气 —— 挂断时还没读到,留在对话里没丢,还没开始办',
    '#2 订票 —— 挂断时还在办(最后一步:操作浏览器)',
  ])
})

test('a notice acts on 32 ids at most', () => {
  const { coordinator, traces, said } = startCall()
  // The ids run from x0 to x39, so the first 32 end with x31. The two requests sit on both sides
  // of that edge: x31 is the last that may be touched and x32 the first that may not.
  const many = Array.from({ length: 40 }, (_, at) => id(`x${at}`))
  void coordinator.ask('x31', '查天气')
  void coordinator.ask('x32', '订票')
  // Clears the lines of the two requests, so that the next look shows the effect of the notice
  // alone.
  said()
  coordinator.read(many)
  expect(said()).toEqual(['ledger: running read started, running'])
  // The ids beyond the limit are dropped without an error, and this trace is the sign that it
  // happened.
  expect(traces).toContain('read.clipped')
})
