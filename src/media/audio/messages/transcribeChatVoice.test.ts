import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../../sandbox/server.ts'
import { TestPhone } from '../../../../sandbox/testPhone.ts'
import { transcribeChatVoice } from './transcribeChatVoice.ts'

let sandbox: Sandbox
let phone: Awaited<ReturnType<typeof TestPhone.connect>>

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 20 })
  phone = await TestPhone.connect(sandbox)
})
afterAll(() => sandbox.close())

test('the relay writes down what a voice message says', async () => {
  const ctl = { httpAuth: () => ({ base: sandbox.url, token: phone.token }) }
  const upload = await fetch(`${sandbox.url}/app/im/upload?name=voice.webm`, {
    method: 'POST',
    headers: { authorization: `Bearer ${phone.token}`, 'content-type': 'application/octet-stream' },
    body: 'sound',
  })
  const { id } = (await upload.json()) as { id: string }
  sandbox.control({ action: 'speech', heard: ' 七点见 ' })
  expect(await transcribeChatVoice(ctl, id, 'voice.webm')).toBe('七点见')
  sandbox.control({ action: 'speech', heard: '' })
  await expect(transcribeChatVoice(ctl, id, '')).rejects.toThrow('没听出内容(可能是静音)')
  await expect(transcribeChatVoice(ctl, 'gone', '')).rejects.toThrow('拉取语音失败 (HTTP 404)')
  await expect(transcribeChatVoice({ httpAuth: () => null }, id, '')).rejects.toThrow('请先登录')
  expect(sandbox.faults()).toEqual([])
})
