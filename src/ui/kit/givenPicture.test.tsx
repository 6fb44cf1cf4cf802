/*
 * Tests when a picture becomes visible and when it counts as broken. Sources are tiny SVG data
 * URLs of a chosen size, so a huge picture costs no large file and nothing is fetched from a
 * server.
 */
import { useLayoutEffect, useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { GivenPicture } from './GivenPicture.tsx'

/** Some hundred bytes, whatever its size. */
const drawn = (side: number) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"/>`)}`

test('a picture shows once its size is known; a giant one counts as broken and is never painted', async () => {
  const broken = vi.fn()
  const picture = (side: number) => <GivenPicture src={drawn(side)} alt="map" width={90} onError={broken} />
  const screen = await render(picture(100))
  await expect.element(page.getByAltText('map')).toBeVisible()
  await screen.rerender(picture(20_000))
  await vi.waitFor(() => expect(broken).toHaveBeenCalledOnce())
  await expect.element(page.getByAltText('map')).not.toHaveAttribute('src')
  // These bytes are no PNG, so decoding fails and `broken` hears a second time. The element is
  // visible all the same, unlike one whose size is still awaited.
  await screen.rerender(<GivenPicture src="data:image/png;base64,AAAA" alt="map" onError={broken} />)
  await vi.waitFor(() => expect(broken).toHaveBeenCalledTimes(2))
  await expect.element(page.getByAltText('map')).toBeVisible()
  await screen.rerender(picture(200))
  await expect.element(page.getByAltText('map')).toBeVisible()
})

function Row({ onDrawn }: { onDrawn: (visibility: string) => void }) {
  const row = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // A parent's layout effect runs after those of its children and before the browser paints, so
    // this is the look of the very first frame.
    onDrawn(getComputedStyle(row.current!.querySelector('img')!).visibility)
  }, [])
  return (
    <div ref={row}>
      <GivenPicture src={drawn(123)} alt="face" />
    </div>
  )
}

test('one that was shown before comes back without a flicker', async () => {
  const looks: string[] = []
  // A new key makes React mount a fresh row, so no component state carries over from the first.
  // The side of 123 appears in no other test here; a picture shown earlier would not start out
  // hidden.
  const row = (key: string) => <Row key={key} onDrawn={(visibility) => looks.push(visibility)} />
  const screen = await render(row('first'))
  await expect.element(page.getByAltText('face')).toBeVisible()
  await screen.rerender(row('again'))
  expect(looks).toEqual(['hidden', 'visible'])
})
