/*
 * Changes the password through the real form logic and finds out which passwords hold by logging
 * in with them. `write` and `there` share the list of texts given and the password known to be
 * valid.
 */
import { PasswordChange } from '#account/security/PasswordChange.ts'
import type { Writes } from './testWrites.ts'

/** What people change about their own account. */
export const accountWrites: Writes = {
  'a new password'({ ctl, password }) {
    const opens = async (password: string) => {
      const { token } = await ctl.login(ctl.httpAuth()!.base, ctl.username, password, false)
      return token !== undefined
    }
    const passwordOf = (text: string) => `password-${text}`
    const given: string[] = []
    // Moves on only after a submit without an error, because the next change must name the
    // password that is valid then.
    let known = password
    return {
      async write(text) {
        const form = new PasswordChange({
          ctl,
          requireCurrent: true,
          onDone: async ({ token }) => ctl.setToken(token!),
        })
        const wanted = passwordOf(text)
        given.push(text)
        form.type({ current: known, password: wanted, repetition: wanted })
        await form.submit()
        const isDone = form.snapshot().error === ''
        if (isDone) known = wanted
        return isDone
      },
      async there() {
        // Repeated texts are tried once. The results keep the order of the texts, so `found[at]`
        // belongs to the text at the same place.
        const found = await Promise.all([...new Set(given)].map((text) => opens(passwordOf(text))))
        return [...new Set(given)].filter((_, at) => found[at])
      },
    }
  },
}
