import { testReach } from '#relay/hosts/testReach.ts'

type Answer = object | Error | ((params: Record<string, unknown>) => object | Promise<object>)

/** A signed-in controller whose computers answer from a list, the last answer again and again. */
export function testComputers(...answers: Answer[]) {
  const asked: [host: string, params: Record<string, unknown>][] = []
  const ctl = {
    ...testReach().ctl,
    async command(_method: string, params: object = {}, _timeoutMs?: number, host = '') {
      const given = params as Record<string, unknown>
      asked.push([host, given])
      const answer = answers.length > 1 ? answers.shift() : answers[0]
      if (answer instanceof Error) throw answer
      return typeof answer === 'function' ? answer(given) : answer
    },
  }
  return { asked, answers, ctl }
}
