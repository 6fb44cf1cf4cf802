/*
 * Tests, through the snapshot alone, that expiry closes only layers whose message has lapsed and
 * that a layer's close function reaches no layer but its own.
 */
import { expect, test } from 'vitest'
import type { ImMessage } from '#shared/im/messages.ts'
import { ChatLayers } from './ChatLayers.ts'

const kindsIn = (layers: ChatLayers) => layers.snapshot().open.map(({ what }) => what.kind)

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
  layers.closeExpired(49)
  expect(kindsIn(layers)).toEqual(['video', 'todos'])
  // Media due at 50 still show at 49 and are gone at 50 itself.
  layers.closeExpired(50)
  expect(kindsIn(layers)).toEqual(['todos'])
})

test('a late answer closes the sheet that asked, never the next one of its kind', () => {
  const layers = new ChatLayers()
  // Returns the topmost layer's close function without calling it, so that it can outlive its
  // layer; hence the double call `closeLast()()` below.
  const closeLast = () => layers.snapshot().open.at(-1)!.close
  layers.show({ kind: 'colleague', colleagueId: 'mia' })
  const closeMia = closeLast()
  layers.show({ kind: 'colleague', colleagueId: 'leo' })
  closeMia()
  expect(kindsIn(layers)).toEqual(['colleague'])
  closeLast()()
  expect(kindsIn(layers)).toEqual([])
})
