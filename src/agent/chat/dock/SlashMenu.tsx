import { useEffect } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { type SlashMenu as Menu, type SlashCommand, slashMenu } from '../session/slashCommands.ts'
import styles from './SlashMenu.module.css'

/** What fits the text while it reads like a command; a lone "/" reads the commands of skills anew. */
export function useSlashMenu(chat: ConversationCoordinator) {
  const text = useStore(chat.draft, ({ text }) => text)
  const running = useStore(chat.run, ({ running }) => running)
  const skills = useStore(chat.capabilities, ({ skillCommands }) => skillCommands)
  const isBare = text.trimStart() === '/'
  useEffect(() => {
    if (isBare) void chat.capabilities.readSkillCommands()
  }, [chat, isBare])
  const menu = slashMenu(text, { commands: chat.commands, skills, running })
  return menu && menu.commands.length + menu.skills.length > 0 ? menu : undefined
}

export function SlashMenu({ chat, menu }: { chat: ConversationCoordinator; menu: Menu }) {
  const tr = useTr()
  return (
    <div className={styles.menu}>
      {menu.commands.map((command) => (
        <Entry key={command.cmd} command={command} onPick={() => void chat.runSlashCommand(command.cmd)} />
      ))}
      {menu.skills.length > 0 && <p className={styles.head}>{tr('技能命令')}</p>}
      {menu.skills.map((command) => (
        <Entry
          key={command.cmd}
          command={command}
          badge={command.skill}
          onPick={() => {
            chat.draft.write(command.cmd)
            void chat.send()
          }}
        />
      ))}
      {menu.hiddenSkills > 0 && (
        <p className={styles.head}>
          {tr('继续输入以筛选其余')} {counted(menu.hiddenSkills, tr('条技能命令…'))}
        </p>
      )}
    </div>
  )
}

function Entry({ command, badge, onPick }: { command: SlashCommand; badge?: string; onPick: () => void }) {
  const tr = useTr()
  return (
    <button type="button" className={styles.entry} onMouseDown={preventButtonFocusSteal} onClick={onPick}>
      <span className={styles.command}>{command.cmd}</span>
      <span className={styles.words}>{tr(command.desc)}</span>
      {badge && <span className={styles.badge}>{badge}</span>}
    </button>
  )
}
