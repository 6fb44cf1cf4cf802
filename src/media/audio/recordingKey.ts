/** Names what somebody has recorded and not sent yet: the account, then the place where it was recorded. */
export const recordingKey = (account: string, ...place: readonly string[]) => [account, ...place].join('|')
