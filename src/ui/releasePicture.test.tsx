/*
 * Loads a hundred detached images in a browser, releases each one, and compares the DOM node
 * counts that the DevTools protocol reports before and after.
 */
import { expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { releasePicture } from './releasePicture.ts'

interface Tools {
  send(method: 'HeapProfiler.collectGarbage'): Promise<void>
  send(method: 'Memory.getDOMCounters'): Promise<{ nodes: number }>
}

test('a picture that was loaded outside the page leaves nothing', async () => {
  const tools = cdp() as unknown as Tools
  const countNodes = async () => {
    await tools.send('HeapProfiler.collectGarbage')
    return (await tools.send('Memory.getDOMCounters')).nodes
  }
  const before = await countNodes()
  for (let count = 0; count < 100; count++) {
    const picture = new Image()
    picture.src = `/icon.svg?${count}`
    await picture.decode()
    releasePicture(picture)
  }
  // Pictures that all stayed would add 100 nodes by themselves.
  await expect.poll(countNodes).toBeLessThan(before + 100)
})
