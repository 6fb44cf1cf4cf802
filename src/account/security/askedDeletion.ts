import { sameAccount } from '#shared/account/names.ts'

let asked = ''

/** Remembers whose deletion the relay was asked for, and may have carried out though its answer got lost. */
export function noteDeletion(username: string) {
  asked = username
}

export const mayBeDeleted = (username: string | undefined) => sameAccount(asked, username)
