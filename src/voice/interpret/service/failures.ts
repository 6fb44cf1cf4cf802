import { tr } from '#i18n/locale.ts'

/** Says to the user, in their language, why there is no interpretation. */
export class InterpretationError extends Error {}

/** The account or the relay has changed, and with it languages and price. */
export class InterpretationStaleError extends InterpretationError {
  constructor() {
    super(tr('账号或节点已切换，请重新连接。'))
  }
}

export const connectionLost = () => new InterpretationError(tr('连接已中断，请重试。'))

export const queuedTooLong = () => new InterpretationError(tr('音频等待过久，请重试。'))

/** What the platform says of a failure tells nobody anything. */
export const failureText = (error: unknown) =>
  (error instanceof InterpretationError ? error : connectionLost()).message
