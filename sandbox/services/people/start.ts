/*
 * Has ming ask demo for friendship; both accounts must already be in the world.
 */
import type { World } from '../../core/world.ts'
import { askFriendship } from './state.ts'

export function startPeople(world: World) {
  const [ming, demo] = ['ming', 'demo'].map((name) => world.accounts.get(name)!)
  askFriendship(world, ming!, demo!, '我是徒步群的明明')
}
