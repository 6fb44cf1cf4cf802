/*
 * Prepares ways by which words, pictures or sound leave the app, each ready but not yet sent, so
 * that a test can send and then see what got through. Calling an entry sets up a faked relay, host
 * or form, fills it and returns the door. `count` reads what was recorded behind the feature, so
 * something held back leaves it unchanged, while `kept` shows whether the user's input is still
 * there. The builders for tasks, notes, comments and assignments take the person addressed, so one
 * way can be tried with an AI and with a human.
 */
import type { ReactNode } from 'react'
import { vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AgentAskPrompt } from '#attention/answer/AgentAskPrompt.tsx'
import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import { OutboundCallConfirm } from '#attention/answer/OutboundCallConfirm.tsx'
import { QuestionSheet } from '#attention/answer/QuestionSheet.tsx'
import { InboxQuestion } from '#attention/inbox/InboxQuestion.tsx'
import { ProfileDraft } from '#colleagues/editor/ProfileDraft.ts'
import { ChatVoice } from '#im/chat/composer/ChatVoice.ts'
import { Messaging } from '#im/data/Messaging.ts'
import { testSurroundings } from '#im/data/testSurroundings.ts'
import type { RosterView } from '#people/roster/Roster.ts'
import { systemClock } from '#platform/clock.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { CallReplyInput } from '#voice/dial/CallReplyInput.tsx'
import { Interpreter } from '#voice/interpret/Interpreter.ts'
import { readCapabilities } from '#voice/interpret/service/capabilities.ts'
import type { InterpreterClient } from '#voice/interpret/service/InterpreterClient.ts'
import { ReadAloud } from '#voice/speech/ReadAloud.ts'
import { assistantThreadsOf } from '#workbench/assistant/AssistantThreads.ts'
import type { WorkApproval } from '#workbench/records/comment.ts'
import type { ParticipantRef } from '#workbench/records/fields.ts'
import { OpenResult } from '#workbench/results/detail/OpenResult.ts'
import { testRelay, weekly } from '#workbench/results/detail/testRelay.ts'
import { batchHandOverOf } from '#workbench/tasks/BatchHandOver.ts'
import { TaskNote } from '#workbench/tasks/detail/TaskNote.ts'
import { newTaskOf } from '#workbench/tasks/NewTask.ts'
import { tasksOf } from '#workbench/tasks/Tasks.ts'

/** A way by which words, pictures or sound reach somebody. */
export interface Door {
  /**
   * Some doors hand over a method as it is, such as `note.send` or `live.toggleLive`. It is then
   * called without its owner as `this`, so such methods must be bound or must not use `this`.
   */
  send: () => unknown
  /** How often something has gone through. */
  count: () => number
  /** What the user has written and added. */
  kept?: () => unknown
}
/**
 * Each entry is a function and not a finished door, so mocks and drafts come into being when a
 * test asks for that door and aren't shared between tests.
 */
export type Doors = Record<string, () => Door | Promise<Door>>

/**
 * The two people differ in `kind`, which is what separates the doors that lead to an AI from those
 * that lead to a human.
 */
const mia: ParticipantRef = { kind: 'ai', id: 'mia' }
const lin: ParticipantRef = { kind: 'human', id: 'lin' }
/**
 * Its upload succeeds at once with the id `f1`, so a picture is no reason for a send to wait or
 * fail.
 */
const photo = { name: 'a.png', kind: 'image' as const, release: () => {}, upload: async () => 'f1' }

/** A group with one task, which somebody may have. */
async function group(assignee?: ParticipantRef) {
  // Comes before the next line, which needs `aiConsentStore.snapshot` to be a mock already:
  // `mockRestore` exists only on mocks. From then on the store's own snapshot answers, so consent
  // is decided by the real store.
  const relay = testRelay()
  vi.mocked(aiConsentStore.snapshot).mockRestore()
  const questions: unknown[] = []
  // Without an assignee the spread adds nothing, so the task has neither `assignee` nor
  // `assignmentId`.
  const task = { id: 'wb-1', revision: 1, text: '订票', ...(assignee && { assignee, assignmentId: 'as' }) }
  // One handler under the key `undefined` serves three requests and tells them apart by their
  // fields. A question is noted and answered with 好的, an `id` yields the single task, and a
  // request with neither gets the list with that one task.
  relay.answers.undefined = ({ id, question }) => {
    if (question) questions.push(question)
    return question ? { answer: '好的' } : id ? { task } : { tasks: [task], workingIds: [] }
  }
  const tasks = tasksOf(relay.workbench)
  // Subscribed and loaded before anything is returned, so a door can act on `wb-1` straight away.
  tasks.subscribe(() => {})
  await tasks.reload()
  return { ...relay, questions, tasks }
}

const newTask = (assignee: ParticipantRef) => async (): Promise<Door> => {
  const { askedFor, workbench } = await group()
  const task = newTaskOf(workbench, '')
  task.type('订帐篷')
  // Replaces the gallery, so `pick` gets one photo without a dialog. Before sending, `kept` should
  // thus give 订帐篷 and one row.
  vi.spyOn(workbench.files, 'gallery').mockResolvedValue([photo])
  await task.files.pick()
  return {
    send: () => task.create({ needsResult: false, assignees: [assignee] }),
    count: () => askedFor('createWithImages').length,
    kept: () => [task.snapshot().text, task.files.rows().length],
  }
}

/**
 * An AI can be reached here in two ways: as the assignee of the task or by being named in the
 * text. `note(lin, mia)` tests the second alone, since the task itself belongs to a human.
 */
const note = (assignee: ParticipantRef, named?: ParticipantRef) => async (): Promise<Door> => {
  const { askedFor, workbench } = await group(assignee)
  const note = new TaskNote(workbench, 'wb-1')
  // The `@` with the position right behind it opens a mention, which `pick` then completes.
  // Without `named` nothing is picked, and the `@` stays plain text before 靠窗.
  note.draft.editDraft('@', 1)
  if (named) note.draft.pick('小满', named)
  // Appends to the draft as it is now. Writing a fresh text here would drop the mention that was
  // just picked.
  note.draft.editDraft(`${note.draft.snapshot().draft}靠窗`, 20)
  return {
    send: note.send,
    count: () => askedFor('annotate').length,
    kept: () => note.draft.snapshot().draft,
  }
}

const comment = (named: ParticipantRef) => async (): Promise<Door> => {
  const { askedFor, workbench } = await group()
  // All three parts come from the same `writing`, so `send` posts the very draft and uploads that
  // are filled below and that `kept` looks at.
  const { uploads, draft, send } = new OpenResult(workbench, weekly).writing
  await uploads.add([photo])
  draft.editDraft('@', 1)
  draft.pick('小满', named)
  return {
    send,
    count: () => askedFor('comment').length,
    kept: () => [draft.snapshot().draft, uploads.rows().length],
  }
}

const assignment = (assignee: ParticipantRef) => async (): Promise<Door> => {
  const { askedFor, tasks } = await group()
  return {
    // The revision is the one that `group` gives the task. Change both together, or the order
    // names a revision that the task doesn't have.
    send: () => tasks.writeTaskOp({ op: 'assign', id: 'wb-1', revision: 1, assignee }),
    count: () => askedFor('assign').length,
  }
}

async function interpreter() {
  const start = vi.fn<InterpreterClient['start']>(async () => {})
  // The rule makes `zh` go to `en` and the others go to `zh`, so the list begins as zhen→zh,
  // zh→en, en→zh. The next line turns the first pair into zhen→zhen, which the rule can't express.
  const pairs = ['zhen', 'zh', 'en'].map((source) => ({ source, target: source === 'zh' ? 'en' : 'zh' }))
  pairs[0]!.target = 'zhen'
  const capabilities = async () => readCapabilities({ pairs, price: '4' }, 'https://relay.example.org')!
  const host = { capabilities, onLinkRestored: () => () => {}, start }
  const interpreter = new Interpreter(host)
  // Capabilities are loaded before the interpreter is handed out, so a start has language pairs to
  // work with and isn't held up for lack of them.
  await interpreter.load()
  return { interpreter, count: () => start.mock.calls.length }
}

/**
 * `hold` begins a turn in talk mode, which is chosen beforehand. The count is of starts at the
 * client, so a press that is stopped earlier doesn't show in it.
 */
export async function heldButton() {
  const { count, interpreter: held } = await interpreter()
  held.setMode('talk')
  return { count, hold: () => held.begin('p1', 'top') }
}

/**
 * The player is a mock, so `count` tells how often speech reached the player and no sound is made.
 */
export function reader() {
  const speak = vi.fn(async () => {})
  const reader = new ReadAloud({ player: { speak, setRate: () => {} }, limits: [160, 80] })
  reader.bind({
    httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
    ttsVoice: undefined,
    ttsPlaybackRate: 1,
    synthesizeSpeech: async () => '',
    changes: { subscribe: () => () => {} },
  })
  return { reader, count: () => speak.mock.calls.length }
}

/** A recording that waits in a group with an AI colleague. */
const recording = (voiceAutoAgent: boolean) => async (): Promise<Door> => {
  // Both recording doors have the same AI colleague in the group. Only `voiceAutoAgent` differs,
  // so a difference in the outcome comes from that flag and not from who is a member.
  const group = { members: [], agents: [{ colleagueId: 'mia', name: '小满' }], voiceAutoAgent }
  const { ctl } = testReach('ann')
  // Gives the same group whatever is asked, which is enough for the roster loaded below.
  const ask = async () => ({ ok: group })
  const signIn = { ask, ctl, me: 'ann', isCurrent: () => true, onRelayKnown: () => () => {} }
  const { groups, outbox, sending } = new Messaging(signIn as never, testSurroundings(systemClock))
  // The roster is loaded before the recording is sent, so that the group's agents and its flag are
  // known when sending decides.
  await groups.of('g:1').loadRoster()
  const drafts = {
    keys: async () => [],
    load: async () => undefined,
    remove: async () => {},
    save: async () => {},
  }
  // `newId` gives `r1`, the id under which the recording is taken and sent below. The three must
  // agree, or `send` would look for a recording that doesn't exist.
  const keys = { key: 'group', earlierKey: 'earlier', newId: () => 'r1' }
  const voice = new ChatVoice({ ...keys, drafts, send: (said) => sending.sendVoiceRecording('g:1', said) })
  const format = { mediaType: 'audio/mp4', extension: 'm4a' as const, waveform: [] }
  await voice.take('r1', { ...format, blob: new Blob(['sound']), durationMs: 2000 }, false)
  return {
    send: () => voice.send('r1'),
    // Success means that an item lies in the outbox. Nothing needs to reach a relay for the count
    // to rise.
    count: () => outbox.queue.items().length,
    kept: () => voice.snapshot().waiting.length,
  }
}

/** A form with one field, which may be written in already. */
const form =
  (draw: (answer: () => Promise<{ ok: boolean } & boolean>) => ReactNode, press: string | RegExp) =>
  async (): Promise<Door> => {
    // The cast lets one mock fit forms that expect a boolean and forms that expect an object with
    // `ok`. At run time the answer is plain `true`.
    const answer = vi.fn(async () => true as never)
    await render(draw(answer))
    const field = page.getByRole('textbox')
    // `query` gives null where the form shows no text field, as a form may have just buttons.
    // Filling without this check would wait for a field and fail.
    if (field.query()) await field.fill('周六')
    // Looks the field up anew on each call, since the form may replace or remove it after sending.
    // Without a field the result is undefined.
    const kept = () => (field.query() as HTMLInputElement | null)?.value
    const button = page.getByRole('button', { name: press })
    // The click itself isn't counted. `count` rises when the form calls back with an answer, so a
    // press that is held back leaves it at 0.
    return { send: async () => void (await button.click()), count: () => answer.mock.calls.length, kept }
  }

const question = { question: '哪天？', options: [], allowFreeText: true }
const calls = [{ calleeName: '陈师傅', number: '13800138000', opening: '想约周六', task: '约修空调' }]

export const aiDoors: Doors = {
  'the assistant of a workbench': async () => {
    const { questions, workbench } = await group()
    // Counted through `questions`, which `group` fills, and not through `askedFor` as the tasks
    // and comments are.
    const thread = assistantThreadsOf(workbench).of('')
    await thread.images.uploads.add([photo])
    thread.setDraft('谁订了票？')
    return {
      send: thread.send,
      count: () => questions.length,
      kept: () => [thread.snapshot().draft, thread.images.uploads.rows().length],
    }
  },
  'a new task for an AI colleague': newTask(mia),
  'a task that an AI colleague gets': assignment(mia),
  'several tasks for an AI colleague': async () => {
    const { askedFor, workbench } = await group()
    const batch = batchHandOverOf(workbench)
    batch.start('wb-1')
    batch.choose('mia')
    return {
      send: () => batch.handOver(),
      count: () => askedFor('batch_assign').length,
      kept: () => batch.snapshot().selected,
    }
  },
  'leave to begin with a task': async () => {
    // Leave for a task and leave for a comment both end in the operation `approve`. This door gets
    // there through the task list, the next one through an opened result.
    const { askedFor, tasks } = await group(mia)
    return { send: () => tasks.decide('wb-1', 'w', true), count: () => askedFor('approve').length }
  },
  'leave to begin with a comment': async () => {
    const { askedFor, workbench } = await group()
    const approval = { colleagueId: 'mia', taskId: 'w' } as WorkApproval
    const result = new OpenResult(workbench, weekly)
    return { send: () => result.decide(approval, true), count: () => askedFor('approve').length }
  },
  'a note to the task of an AI colleague': note(mia),
  'a note that names an AI colleague': note(lin, mia),
  'a comment that names an AI colleague': comment(mia),
  'a recording where voice wakes AI colleagues': recording(true),
  'the interpreter': async () => {
    const { count, interpreter: live } = await interpreter()
    return { count, send: live.toggleLive }
  },
  'reading aloud': () => {
    const { count, reader: aloud } = reader()
    return { count, send: () => aloud.read('你好') }
  },
  'a persona that a computer writes': () => {
    const command = vi.fn(async () => ({ persona: '说话简短' }))
    // Keeps the controller of the faked reach but replaces `host` and `command`. The computer `a`
    // is the one reported online below, and each command sent to it is counted.
    const ctl = { ...testReach('ann').ctl, host: 'a', command } as unknown as MultiNodeController
    const roster = {
      refreshColleagueList: async () => {},
      snapshot: () => ({ rows: [] }) as never as RosterView,
    }
    const draft = new ProfileDraft(ctl, { kind: 'create' }, roster, async () => true)
    draft.meetHosts([{ device: 'a', name: 'Mac', online: true }] as never)
    draft.edit({ name: '阿磊', title: '前端' })
    return { send: draft.draftPersona, count: () => command.mock.calls.length }
  },
  'an answer in a conversation': form(
    (answer) => (
      <QuestionSheet
        account="ann"
        questionId="q1"
        request={question}
        auth={() => null}
        onAnswer={answer}
        onFold={() => {}}
      />
    ),
    '发送',
  ),
  'an answer in the inbox': form(
    (answer) => <InboxQuestion id="q2" revision={1} request={question} onAnswer={answer} />,
    '提交回答',
  ),
  'an answer for an AI colleague': form(
    (answer) => (
      <AgentAskPrompt
        draftId="q3"
        ask={{ kind: 'question', multi: false, options: [] }}
        onAnswer={async () => void (await answer())}
      />
    ),
    '回复',
  ),
  'a call that an AI makes': form(
    (answer) => <OutboundCallConfirm questionId="q4" confirm={{ calls }} onAnswer={answer} />,
    '拨打',
  ),
  'another wish for such a call': () => {
    // The draft must be kept under the same id, `q5`, before the form is drawn, so that it opens
    // with a wish already typed. If a text field is there, `form` then overwrites 周日 with 周六. The
    // entry calls the result of `form` itself because this preparation comes first.
    answerDrafts.keep('q5', { selected: [], typed: '周日' })
    return form(
      (answer) => <OutboundCallConfirm questionId="q5" confirm={{ calls }} onAnswer={answer} />,
      '发给助理',
    )()
  },
  'a word into such a call': form(
    (answer) => (
      <CallReplyInput draft="q6" placeholder="插一句" action="转告" busyLabel="…" onSubmit={answer} />
    ),
    '转告',
  ),
}

/**
 * The counterparts of the AI doors, made by the same builders with lin in place of mia, or with
 * the group's voice flag off.
 */
export const peopleDoors: Doors = {
  'a new task for somebody': newTask(lin),
  'a task that somebody gets': assignment(lin),
  'a note to somebody’s task': note(lin),
  'a comment that names somebody': comment(lin),
  'a recording where voice wakes nobody': recording(false),
}
