/** Names what somebody has recorded and not sent yet: the account, then the place where it was recorded. */
export const recordingKey = (account: string, ...place: readonly string[]) => [account, ...place].join('|')

/** The name of a chat's recording in earlier versions, which kept one for each chat. */
export const earlierChatRecordingKey = (account: string, chat: string) => ['im', account, chat].join('|')
