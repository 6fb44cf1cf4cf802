/*
 * Gives tests a workbench that talks to a table of functions in place of a network, with sample
 * records to answer with. A test puts functions into `answers`, lets the code under test ask, and
 * reads what was sent with `askedFor`. Time moves by the manual clock that is handed out too.
 */
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { Workbench } from '../../Workbench.ts'

export type Fields = Record<string, unknown>

/**
 * A relay whose answers are functions, by the view or order that is asked for, and a workbench that asks it. Its user
 * has agreed to the use of AI.
 */
export function testRelay() {
  agreeToAi()
  const asked: Fields[] = []
  const answers: Record<string, (fields: Fields) => unknown> = {
    capabilities: () => ({ sharedDiscussion: true, commentAttachments: true }),
    comments: () => page(),
  }
  const ask = async (_: string, path: string, { body }: { body?: Fields } = {}) => {
    const fields = body ?? Object.fromEntries(new URLSearchParams(path.split('?')[1]))
    asked.push(fields)
    try {
      // Fields with neither `view` nor `op` are looked up as 'undefined', so a test answers them
      // with `answers.undefined`. A name without a function gets an empty object, not a refusal.
      return { ok: (await answers[String(fields.view ?? fields.op)]?.(fields)) ?? {} }
    } catch (error) {
      // What a function throws becomes a refusal, so `refuse(409)` arrives with status 409 and
      // `refuse()` with none.
      return { error: '不行', status: (error as Fields).status }
    }
  }
  const clock = new ManualClock()
  const ctl = { onIm: () => () => {}, onImStatus: () => () => {} }
  const surroundings = { clock, keyValue: memoryKeyValue(), isHidden: () => false, onSeen: () => () => {} }
  const signIn = { ask, ctl, me: 'lin', isCurrent: () => true }
  return {
    answers,
    clock,
    workbench: new Workbench(signIn as never, 'g:1', surroundings),
    askedFor: (name: string) => asked.filter(({ op, view }) => (view ?? op) === name),
  }
}

/** Without a status there was no answer. */
export const refuse = (status?: number) => {
  throw { status }
}

export const page = (comments: Fields[] = [], more: Fields = {}) => ({
  comments,
  watermark: 'w',
  revision: 1,
  ...more,
})

export const comment = (id: string, more: Fields = {}): Fields => ({
  id,
  author: { kind: 'human', id: 'p1', name: '林陌' },
  text: id,
  createdAt: 5000,
  ...more,
})

export const weekly: WorkbenchResult = {
  id: 'r1',
  conv: 'g:1',
  revision: 1,
  kind: 'text',
  title: '周报',
  text: '',
  createdBy: 'p1',
  createdName: '林陌',
  createdAt: 1,
  updatedAt: 1,
  workbenchId: '',
}
