import { keyValue } from '#platform/keyValue.ts'

const threeDays = 259_200_000

/** Whether the prompt was put off and its time hasn't come yet. */
export const isSnoozed = (key: string) => Date.now() < (Number(keyValue.get(key)) || 0)

export const snooze = (key: string) => keyValue.set(key, String(Date.now() + threeDays))
