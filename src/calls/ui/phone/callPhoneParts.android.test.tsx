/*
 * Plays one call on a simulated Android phone, from the opened microphone to hanging up, and
 * follows sound route, microphone note and overlay offer through the snapshots. The steps build on
 * each other, so their order matters.
 */
import { expect, test, vi } from 'vitest'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android', '?headset=bluetooth&callService=silent')
/**
 * Loaded with `import()` because static imports would be evaluated before `playPhone` has run.
 */
const { setLocale } = await import('#i18n/locale.ts')
const { CallPhoneParts } = await import('./CallPhoneParts.ts')

test('an Android phone leads the sound, keeps the microphone and is asked for the bubble', async () => {
  setLocale('zh')
  const parts = new CallPhoneParts({ peer: '小满', trace: () => {} })
  parts.microphoneOpen()
  parts.connected()
  await vi.waitFor(() =>
    expect(parts.snapshot()).toMatchObject({
      speaker: { hint: '蓝牙耳机' },
      note: '后台麦克风没能保住，切到别的应用时对方会听不到你',
    }),
  )
  parts.toggleSpeaker()
  await vi.waitFor(() => expect(parts.snapshot().speaker).toMatchObject({ isOn: true }))
  // The phone reports this change unasked, so the button must follow without a toggle.
  phone.emit('BackgroundService', 'callRoute', { route: 'headset', why: 'plugged in', on: false })
  await vi.waitFor(() => expect(parts.snapshot().speaker).toMatchObject({ hint: '耳机' }))

  parts.minimized()
  await vi.waitFor(() => expect(parts.snapshot().offersOverlay).toBe(true))
  parts.openOverlaySettings()
  // The button sits in a shadow root, which a query on the document doesn't enter.
  const allow = () =>
    [...document.querySelectorAll('played-phone')]
      .flatMap(({ shadowRoot }) => [...shadowRoot!.querySelectorAll('button')])
      .find(({ textContent }) => textContent === 'Allow')
  await vi.waitFor(() => expect(allow()).toBeDefined())
  allow()!.click()
  parts.hangUp()
  const operations = () => phone.calls.filter(({ plugin }) => plugin === 'BackgroundService')
  await vi.waitFor(() => expect(operations().at(-1)?.method).toBe('stopCallService'))
})
