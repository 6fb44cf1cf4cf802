/** What real computers and relays may do too, since nobody has promised otherwise. All off in a sandbox that was just started. */
export interface PlainPeers {
  /** How long the assistant thinks before the first event of a turn. */
  thinksMs: number
  /** How long lists of the relay stay as they were after something has changed and its event went out. */
  lagMs: number
  /** A message that begins a turn is in the history only when the turn ends. */
  storesLate: boolean
  /** Nor is it ever, if the turn ends before the assistant has begun it. */
  losesUnbegun: boolean
  /** It stands there under an id of the computer's own, without any mark of the phone. */
  renames: boolean
}

export const kindPeers: PlainPeers = {
  thinksMs: 0,
  lagMs: 0,
  storesLate: false,
  losesUnbegun: false,
  renames: false,
}
