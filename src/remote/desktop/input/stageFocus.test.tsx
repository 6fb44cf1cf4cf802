/*
 * Checks in a real browser that a tap on the stage first sends an unfinished composition, then the
 * click, without taking the focus from the text field. Touches, clicks and the composition are
 * made through the browser's debugging protocol, because events dispatched by a script would not
 * move the focus or compose text. The stage and the field's bridge write to one list, which makes
 * their order visible.
 */
import { expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { unitPoint } from '../layout/scene.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import { RemoteImeBridge } from './keyboard/RemoteImeBridge.ts'
import { focusedRemoteField, remoteFieldMark } from './remoteField.ts'
import { StageInput } from './StageInput.ts'
import { TouchGestureMapper } from './TouchGestureMapper.ts'

const tools = cdp() as unknown as { send(method: string, params: object): Promise<void> }
const area = { left: 0, top: 0, width: 300, height: 200 }

/** Taps a place of the test's own page. */
async function tap(by: 'finger' | 'mouse', x: number, y: number) {
  // The test page sits in a frame that may be drawn scaled, while the protocol counts from the
  // outer page. With a frame at 50 and half its size, x 100 becomes 50 + 100 * 0.5 = 100.
  const frame = window.frameElement!.getBoundingClientRect()
  const scale = frame.width / innerWidth
  const at = { x: frame.left + x * scale, y: frame.top + y * scale }
  if (by === 'finger') {
    await tools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at] })
    return tools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  for (const type of ['mousePressed', 'mouseReleased']) {
    await tools.send('Input.dispatchMouseEvent', { type, ...at, button: 'left', clickCount: 1 })
  }
}

test.each(['finger', 'mouse'] as const)('a %s sends what is half typed; the keyboard stays', async (by) => {
  const sent: string[] = []
  // Text is noted by its content and everything else by its type, so one list shows both.
  const send = (input: RemoteInput) => void sent.push(input.type === 'text' ? input.text : input.type)
  const leftTyping = vi.fn()
  const mapper = new TouchGestureMapper({
    send,
    map: (point) => unitPoint(point, area),
    viewport: () => ({ ...area, contentWidth: 300, contentHeight: 200 }),
    view: () => {},
  })
  const input = new StageInput(mapper, {
    send,
    canInput: () => true,
    rotation: () => 0,
    scene: () => area,
    video: () => area,
    secondFinger: () => {},
    leftTyping,
    releaseAll: () => {},
  })
  // The stage can take the focus, as its `tabIndex` allows, and the field lies below it at 300, so
  // a tap at 100, 100 meets the stage alone.
  const screen = await render(
    <>
      <div
        ref={(stage) => input.attach(stage!)}
        tabIndex={-1}
        style={{ position: 'fixed', ...area, touchAction: 'none' }}
      />
      <textarea {...remoteFieldMark} style={{ position: 'fixed', top: 300 }} />
    </>,
  )
  const field = screen.getByRole('textbox').element() as HTMLTextAreaElement
  new RemoteImeBridge(field, {
    send,
    enabled: () => true,
    onComposing: () => {},
    platform: () => 'win32',
  })
  field.focus()
  // Leaves "ni" composed but not committed; this needs the field to have the focus.
  await tools.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 })
  await tap(by, 100, 100)
  // The text has to come before the press, or it would be typed wherever the click puts the caret.
  await expect.poll(() => sent).toEqual(['ni', 'pointer', 'pointer'])
  expect(focusedRemoteField()).toBe(field)
  expect(leftTyping).toHaveBeenCalledOnce()
  field.blur()
  await tap(by, 100, 100)
  // Three entries from before and two for this click: the text isn't sent again.
  await expect.poll(() => sent.length).toBe(5)
  // With no field in use, the stage itself takes the focus.
  expect(document.activeElement).toBe(field.previousElementSibling)
})
