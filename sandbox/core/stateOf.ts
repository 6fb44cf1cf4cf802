/**
 * State that a subject keeps about an account, a computer or the whole world, made when it is first asked for:
 * `const notesOf = stateOf((account: Account) => new Map<string, Note>())`.
 */
export function stateOf<Owner extends object, State extends object>(create: (owner: Owner) => State) {
  const states = new WeakMap<Owner, State>()
  return (owner: Owner) => {
    const state = states.get(owner) ?? create(owner)
    states.set(owner, state)
    return state
  }
}
