/*
 * Checks how file messages are read and how chat messages are forwarded to a computer. The
 * forwarding tests run against a fake transport that records each text, and then parse those texts
 * back, so they compare what a recipient would read. Sample messages are built by one helper whose
 * fields a test can override. Support for files is simulated too, including a query that fails.
 */
import { describe, expect, test } from 'vitest'
import { attachmentKindLabel, imFileKind, parseImFileBody } from '../attachments/chatFile.ts'
import {
  type ForwardRequest,
  type ForwardSupport,
  forwardAttachSupport,
  forwardImMessages,
} from './forwardMessages.ts'
import { parseForwardedImMessage } from './forwards.ts'

/**
 * The given fields come last, so a test can replace the default id. There is no default name.
 */
const file = (fields: object) => ({ type: 'file', body: JSON.stringify({ fileId: 'f1', ...fields }) })

describe('the file of a chat message', () => {
  // The ending decides the kind whatever its case, but a flag beats it: a.png with a voice flag is
  // a voice message. A blank name gets a default, and a voice flag of 1 is read as true.
  test.each([
    [file({ name: 'a.pdf' }), { fileId: 'f1', name: 'a.pdf' }, 'file'],
    [file({ name: ' ' }), { fileId: 'f1', name: '文件' }, 'file'],
    [file({ name: 'a.JPG' }), { fileId: 'f1', name: 'a.JPG' }, 'image'],
    [file({ name: 'a.m4v' }), { fileId: 'f1', name: 'a.m4v' }, 'video'],
    [file({ name: 'a', video: {} }), { fileId: 'f1', name: 'a', video: {} }, 'video'],
    [file({ name: 'a.png', voice: 1 }), { fileId: 'f1', name: 'a.png', voice: true }, 'voice'],
    [file({ name: 'a', sticker: true }), { fileId: 'f1', name: 'a', sticker: true }, 'sticker'],
  ])('%j', (message, parsed, kind) => {
    expect(parseImFileBody(message)).toEqual(parsed)
    expect(imFileKind(parseImFileBody(message)!)).toBe(kind)
  })

  // An id with white space in it is refused. In a reference a space separates the id from the
  // name, and a line break would end the line.
  test.each([
    { type: 'text', body: '{"fileId":"1"}' },
    { type: 'file', body: '' },
    { type: 'file', body: '{"fileId":' },
    file({ fileId: '' }),
    file({ fileId: 'f1\n/etc/passwd' }),
    file({ fileId: 'f1 x' }),
  ])('is missing from %j', (message) => expect(parseImFileBody(message)).toBeUndefined())
})

// Only the value true counts as support. A reply with 1 is taken for an older computer, and no
// reply at all for an unknown one.
test.each([
  [undefined, 'unknown'],
  [{ forwardAttachRefs: true }, 'refs'],
  [{ forwardAttachRefs: 1 }, 'old-host'],
])('a computer that says %j', (reply, support) => expect(forwardAttachSupport(reply)).toBe(support))

describe('forwarding', () => {
  // The two spaces in the name check that it is reduced to one line with single spaces.
  const photo = { seq: 2, sender: 'ann', ...file({ name: 'a  1.png' }) }
  const video = { seq: 3, sender: 'ann', ...file({ fileId: 'v1', name: 'b.mp4' }) }
  const sticker = { seq: 1, sender: 'bob', ...file({ sticker: true }) }
  const text = { seq: 4, sender: 'bob', type: 'text', body: '好' }

  // An Error given as support makes the query reject instead of answering.
  async function forward(request: Partial<ForwardRequest>, support: ForwardSupport | Error = 'refs') {
    const sent: { text: string; withRefs: boolean }[] = []
    const result = await forwardImMessages({
      messages: [],
      mode: 'each',
      from: 'me',
      origin: '私聊「x」',
      label: attachmentKindLabel,
      // Upper case shows that senders pass through this function before they are written.
      nameOf: (sender) => sender.toUpperCase(),
      transport: {
        support: async () => {
          if (support instanceof Error) throw support
          return support
        },
        deliver: async (text, withRefs) => {
          sent.push({ text, withRefs })
          // The odd counts are deliberate: a fraction must be rounded down and a value that is no
          // number must be ignored.
          return { delivery: `d${sent.length}`, attachFailed: withRefs ? 1.7 : 'x' }
        },
      },
      ...request,
    })
    const forwards = sent.map((row) => parseForwardedImMessage(row.text)!)
    return { result, sent, forwards }
  }

  test('sends one after another in the order of the chat', async () => {
    // The messages are handed over in reverse, so the expected order can only come from their seq.
    const { result, sent, forwards } = await forward({ messages: [text, video, photo, sticker] })
    expect(forwards.map(({ sender, body }) => [sender, body])).toEqual([
      ['BOB', '[表情]'],
      ['ANN', '[图片] a 1.png'],
      ['ANN', '[视频] b.mp4'],
      ['BOB', '好'],
    ])
    expect(forwards.map(({ attachments }) => attachments)).toEqual([
      [],
      ['imfile:f1 a 1.png'],
      ['im:v1 b.mp4'],
      [],
    ])
    expect(sent.map(({ withRefs }) => withRefs)).toEqual([false, true, true, false])
    // The delivery is that of the last message, and the sticker does not count as a file. Each 1.7
    // is rounded down before adding, which gives 2; rounding the sum of 3.4 would give 3.
    expect(result).toEqual({ delivery: 'd4', attachFailed: 2, files: 2, support: 'refs' })
  })

  test('merges into one record', async () => {
    const merge = { header: '【记录】(2 条)', sender: 'X' }
    const { result, forwards } = await forward(
      { messages: [sticker, photo], mode: 'merge', merge },
      'old-host',
    )
    expect(forwards).toHaveLength(1)
    // No reference goes to an older computer, so the list is empty and the text explains why, yet
    // the photo still counts in files.
    expect(forwards[0]).toMatchObject({ sender: 'X', attachments: [], record: { title: '记录', count: 2 } })
    expect(forwards[0]!.body).toBe(
      '【记录】(2 条)\nBOB: [表情]\nANN: [图片] a 1.png(附件没能一起转过去:那台电脑的 Pemberlo 版本较旧)',
    )
    expect(result).toMatchObject({ files: 1, support: 'old-host' })
  })

  test('goes on without files when the computer says nothing of itself', async () => {
    // A failed query must not stop the forward; it counts as unknown support.
    const { result, forwards } = await forward({ messages: [photo], mode: 'single' }, new Error('late'))
    expect(forwards[0]!.body).toContain('(附件没能一起转过去:没能读到那台电脑的版本信息)')
    expect(result.support).toBe('unknown')
  })

  test('asks the computer only for files, and sends code as such', async () => {
    const code = { seq: 1, sender: 'a', type: 'code', body: '{"code":"x = 1"}' }
    const broken = { seq: 2, sender: 'a', type: 'file', body: '{}' }
    // The error would be caught and turned into "unknown", so it is the absent support property
    // that proves that nobody asked. A file message without an id does not count as a file.
    const { result, forwards } = await forward({ messages: [code, broken] }, new Error('not asked'))
    expect(forwards.map(({ body }) => body)).toEqual(['x = 1', '[文件]'])
    expect(result).not.toHaveProperty('support')
  })

  test('ends with the first that fails', async () => {
    const delivered: string[] = []
    const transport = {
      support: async () => 'refs' as const,
      deliver: async (text: string) => {
        if (delivered.length) throw new Error('gone')
        delivered.push(text)
      },
    }
    // The second delivery throws, so the third is never tried, and the first stays delivered.
    await expect(forward({ messages: [text, text, text], transport })).rejects.toThrow('gone')
    expect(delivered).toHaveLength(1)
  })
})
