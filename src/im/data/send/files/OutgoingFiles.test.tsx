/*
 * Checks that `keptFiles` returns a File with its name, type and content, and an app package as an
 * equal record, though its reader passes both through a check.
 */
import { expect, test } from 'vitest'
import { keptFiles } from './OutgoingFiles.ts'

test('an unsent file is still a file after a restart', async () => {
  await keptFiles.set('ann/1', new File(['sound'], '语音.webm', { type: 'audio/webm' }))
  await keptFiles.set('ann/2', { packageName: 'org.example.notes', name: 'Notes.apk' })
  const file = (await keptFiles.get('ann/1')) as File
  expect([file.name, file.type, await file.text()]).toEqual(['语音.webm', 'audio/webm', 'sound'])
  expect(await keptFiles.get('ann/2')).toEqual({ packageName: 'org.example.notes', name: 'Notes.apk' })
})
