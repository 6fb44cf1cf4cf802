import { expect, test } from 'vitest'
import type { ImMessage } from '#shared/im/messages.ts'
import { ChatLayers } from './ChatLayers.ts'

test('what shows a file closes once that has expired; all else stays', () => {
  const layers = new ChatLayers()
  const message: ImMessage = {
    seq: 1,
    id: '1',
    sender: 'lin',
    type: 'file',
    body: '',
    at: 1,
    mediaExpiresAt: 50,
  }
  layers.show({ kind: 'video', message, name: 'a.mp4', url: 'blob:a' })
  layers.show({ kind: 'todos' })
  const open = () => layers.snapshot().open.map(({ kind }) => kind)
  layers.closeExpired(49)
  expect(open()).toEqual(['video', 'todos'])
  layers.closeExpired(50)
  expect(open()).toEqual(['todos'])
})
