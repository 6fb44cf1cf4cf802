/*
 * Follows one conversation through two phones, where only one account has lagging lists, and moves
 * the sandbox's clock by hand so that an hour's lag takes no waiting.
 */
import { expect, test } from 'vitest'
import { startSandbox } from '../server.ts'
import { TestPhone } from '../testPhone.ts'

const lagMs = 3_600_000

test('lists stay as they were for a while after an event, for whom they lag only', async () => {
  const sandbox = await startSandbox()
  const [late, quick] = await Promise.all([TestPhone.connect(sandbox), TestPhone.connect(sandbox)])
  const order = (action: string, more: object) => sandbox.control({ action, account: late.account, ...more })
  const { conv } = order('group', { title: '徒步', members: [quick.account], text: '到了' }) as {
    conv: string
  }
  const seen = async ({ ask }: typeof late) => {
    const list = async (path: string) => (await ask('GET', `/app/im/${path}conv=${conv}`)).body
    const { latest, messages } = await list(`pull?since=${since}&limit=9&`)
    const { reactions } = await list('reactions?')
    const { todos } = await list('todos?')
    return [latest, messages.length, reactions.length, todos.length]
  }
  let since = 0
  order('plain', { lagMs })
  sandbox.world.clock.ahead += lagMs
  expect(await seen(late)).toEqual([1, 1, 0, 0])
  // Asked for before the message goes out, so that its event can't be missed.
  const heard = late.next('im')
  await quick.ask('POST', '/app/im/send', { id: 'message-1', conv, body: '走吧' })
  await quick.ask('POST', '/app/im/react', { conv, seq: 1, emoji: '👍' })
  order('todo', { from: quick.account, conv, text: '带水' })
  await heard
  since = 1
  // The message with seq 2 is still too new, so latest is held at 1.
  expect(await seen(late)).toEqual([1, 0, 0, 0])
  expect(await seen(quick)).toEqual([2, 1, 1, 1])
  sandbox.world.clock.ahead += lagMs
  expect(await seen(late)).toEqual([2, 1, 1, 1])
  await sandbox.close()
})
