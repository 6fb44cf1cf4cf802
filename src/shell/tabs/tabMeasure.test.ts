/*
 * Checks which item `nearestTabItem` picks; 110 lies 50 from both 60 and 160, and the earlier
 * wins.
 */
import { expect, test } from 'vitest'
import { nearestTabItem } from './tabMeasure.ts'

const items = [{ center: 60 }, { center: 160 }, { center: 260 }]

test.each([
  ['the nearest', 200, 160],
  ['the first of two that are equally near', 110, 60],
  ['the outermost beyond the end', 900, 260],
])('%s', (_, at, center) => expect(nearestTabItem({ items }, at)).toEqual({ center }))
