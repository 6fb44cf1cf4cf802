/*
 * Adds a pet to the list that the pet endpoints read, and returns its id.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { object, text } from '../../core/shape.ts'
import { makePet, petsOf } from './state.ts'

export const petOrders: Orders = {
  /** The user has made a pet on a computer. */
  makePet: order(object({ ...whose, name: text }), ({ account, name }, world) => {
    const pets = petsOf(accountOf(world, account))
    // Numbered by the length of the list: demo starts with one pet, so its first new one is pet-2.
    const pet = makePet(`pet-${pets.length + 1}`, name, [236, 168, 122])
    pets.push(pet)
    return { id: pet.id }
  }),
}
