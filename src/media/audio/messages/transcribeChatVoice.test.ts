/*
 * Runs transcribeChatVoice against a sandbox relay: a file is uploaded, the sandbox is told what
 * it hears, and then failures are checked by their messages.
 */
import { expect, test } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { transcribeChatVoice } from './transcribeChatVoice.ts'

const phones = testPhone(startSandbox)

test('the relay writes down what a voice message says', async () => {
  const ctl = await phones.signIn()
  const { base, token } = ctl.httpAuth()!
  const upload = await fetch(`${base}/app/im/upload?name=voice.webm`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/octet-stream' },
    body: 'sound',
  })
  const { id } = (await upload.json()) as { id: string }
  // The spaces around the words show that the answer is trimmed.
  phones.sandbox.control({ action: 'speech', heard: ' 七点见 ' })
  const isSame = () => true
  expect(await transcribeChatVoice(ctl, id, 'voice.webm', isSame)).toBe('七点见')
  phones.sandbox.control({ action: 'speech', heard: '' })
  await expect(transcribeChatVoice(ctl, id, '', isSame)).rejects.toThrow('没听出内容(可能是静音)')
  await expect(transcribeChatVoice(ctl, 'gone', '', isSame)).rejects.toThrow('拉取语音失败 (HTTP 404)')
  await expect(transcribeChatVoice({ httpAuth: () => null }, id, '', isSame)).rejects.toThrow('请先登录')
  // The sign-in still holds here, but isSame is asked after the file has come, and its no ends the
  // work before anything is sent to be written down.
  await expect(transcribeChatVoice(ctl, id, '', () => false)).rejects.toThrow('请先登录')
})
