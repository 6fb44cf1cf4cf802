/*
 * Checks the geo routes at a point inside the mapped area, at one outside it and at one that can't
 * exist.
 */
import { expect, test } from 'vitest'
import { startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

test('places around a point have a name, can be searched, and end where the map does', async () => {
  const sandbox = await startSandbox()
  const phone = await TestPhone.connect(sandbox)
  const ask = (what: string) => phone.ask('GET', `/app/im/geo/${what}`)
  const here = 'lat=31.2304&lng=121.4737'
  const { body } = await ask(`regeo?${here}`)
  expect(body.address).not.toBe('')
  // The place lies 72 m east and 46 m north; hypot gives 85.4, which is rounded.
  expect(body.pois[0]).toMatchObject({ name: '云杉零售城西店', distance: 85 })
  const found = await ask(`around?${here}&q=${encodeURIComponent('地铁')}`)
  expect(found.body.pois).toHaveLength(1)
  // A valid point off the map gets an empty answer, not an error.
  expect((await ask('regeo?lat=48.85&lng=2.35')).body).toEqual({ address: '', pois: [] })
  const { fileId } = (await ask(`static?${here}`)).body
  expect((await phone.ask('GET', `/app/im/file/${fileId}`)).status).toBe(200)
  expect(sandbox.faults()).toEqual([])
  // Latitude stops at 90, so the query shape refuses this one.
  expect((await ask('regeo?lat=91&lng=0')).status).toBe(400)
  phone.close()
  await sandbox.close()
})
