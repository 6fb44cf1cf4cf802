/** Somebody picked in a list of people ("h:" and the account), bots ("b:" and the name) and AI colleagues ("a:" and the id). */
export interface MemberChoice {
  key: string
  name: string
}

export function memberKeyOf(key: string): { username: string; colleagueId?: string } {
  const id = key.slice(2)
  return key.startsWith('a:') ? { username: '', colleagueId: id } : { username: id }
}

export interface MemberFailure extends MemberChoice {
  error: string
}

/** Each with what the relay had against it. */
export const namesWithErrors = (failed: readonly MemberFailure[]) =>
  failed.map(({ error, name }) => `${name}(${error})`).join('、')
