/*
 * Creates the shared `SignOutNotes`, which gets its rooms through a dynamic import.
 */
import { SignOutNotes } from './SignOutNotes.ts'

export const signOutNotes = new SignOutNotes(
  async () => (await import('./forgettingRooms.ts')).forgettingRooms,
)
