import { expect, test } from 'vitest'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { said, TestPhone } from '../testComputer.ts'
import { hostMedia } from './hostMedia.ts'

test('a chart that is drawn anew under its old name is shown as it is now', async () => {
  const phone = new TestPhone()
  const { computer, clock } = phone
  let chart = 'AAAA'
  computer.answers['media.read'] = () => ({ mediaType: 'image/png', dataBase64: chart })
  computer.write(said('a1', 'MEDIA:/tmp/chart.png', 'assistant'))
  const chat = await phone.open()
  const { read } = hostMedia(computer.ctl as unknown as MultiNodeController, chat)
  const seen = async () => (await read('/tmp/chart.png'))?.dataBase64
  expect(await seen()).toBe('AAAA')

  chart = 'BBBB'
  computer.write(said('a2', 'Now in blue:\n\nMEDIA:/tmp/chart.png', 'assistant'))
  computer.notify('sessions')
  await clock.advance(1000)
  expect(await seen()).toBe('BBBB')
  expect(await seen()).toBe('BBBB')
  expect(computer.asked('media.read')).toHaveLength(2)
})
