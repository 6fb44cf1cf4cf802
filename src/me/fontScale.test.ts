/*
 * Checks that a stored size is applied on construction, that a choice is applied and stored, and
 * that an unknown id falls back to index 2, the usual size.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { FontScale, fontScaleIndex } from './fontScale.ts'

test('the stored size holds from the start, an unknown one counts as the usual', () => {
  const apply = vi.fn()
  const store = memoryKeyValue({ 'tovra.fontScale': '2.4x' })
  const scale = new FontScale(store, apply)
  expect(apply).toHaveBeenLastCalledWith(2.4)
  scale.choose('xs')
  expect(apply).toHaveBeenLastCalledWith(0.85)
  expect(new FontScale(store, apply).snapshot().id).toBe('xs')
  expect(fontScaleIndex('huge')).toBe(2)
})
