import type { BotRuntime } from '../data/live/BotRuntimes.ts'
import styles from './bots.module.css'
import { isBotOnline } from './botTexts.ts'

/** How a bot's coding agent is, as a colour. */
export const StateDot = ({ runtime }: { runtime: BotRuntime }) => (
  <span
    className={styles.dot}
    data-state={isBotOnline(runtime) ? runtime.state : 'offline'}
    aria-hidden="true"
  />
)
