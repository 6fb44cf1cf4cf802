import { callSaveQueue } from './CallSaveQueue.ts'

/** Drops the calls of an account that never reached their computers, with their recordings. */
export async function forgetCallSaves({ account, username }: { account: string; username: string }) {
  for (const name of [account, username]) if (name) await callSaveQueue.forget(name)
}
