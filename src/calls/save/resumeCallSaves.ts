import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** Goes on saving earlier calls, once what does that has been fetched; without a network the next time does. */
export async function resumeCallSaves(ctl: MultiNodeController) {
  const fetched = await import('./CallSaveQueue.ts').catch(() => undefined)
  await fetched?.callSaveQueue.resumeAll(ctl)
}
