/** Names the notification that somebody needs one of my AI colleagues in this chat. */
export const approvalTag = (conv: string) => `im-appr-${conv}`
