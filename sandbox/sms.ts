/** The code in every text message that the sandbox "sends". */
export const smsCode = '246810'
