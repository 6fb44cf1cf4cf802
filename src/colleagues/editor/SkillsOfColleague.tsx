/*
 * Shows what one colleague can do: the private skills, which can be deleted, and the names of the
 * inherited ones. All state lives in a ColleagueSkills store that the component makes once and
 * reads through useStore; effects and clicks only call load and press on it. Deleting takes two
 * clicks on the same row: the first arms it, the trash icon gives way to a confirming button, and
 * that button presses again.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { announce } from '#ui/announce.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import styles from './ColleagueEditor.module.css'
import { ColleagueSkills } from './ColleagueSkills.ts'

interface Props {
  ctl: MultiNodeController
  host: string
  colleagueId: string
  /** That computer answers. */
  isThere: boolean
}

/** What a colleague can do by themselves, and what everybody there can. */
export function SkillsOfColleague({ ctl, host, colleagueId, isThere }: Props) {
  const tr = useTr()
  // Made once per mount. Later changes of ctl, host or colleagueId don't reach the store, so
  // showing another colleague needs a new mount.
  const [skills] = useState(() => new ColleagueSkills(ctl, host, colleagueId))
  const { armed, error, inherited, isUnread, own } = useStore(skills)
  useEffect(() => {
    // While the computer is away this still loads as long as nothing was read. Once own is filled,
    // going away starts no load, but coming back does.
    if (isThere || !skills.snapshot().own) void skills.load()
  }, [skills, isThere])
  // Only a failed reading counts here: a failed deletion leaves isUnread false. load is handed
  // over bare, so it has to work without its receiver.
  useRetries(isThere && error !== '' && isUnread, skills.load)
  return (
    <Section title={tr('技能')}>
      <p className={styles.hint}>{tr('私有技能只属于这位同事;在对话里装,默认私有,不会进代码世界')}</p>
      {!own && !error && <p className={styles.hint}>{tr('正在读取技能…')}</p>}
      {error && <p className={styles.hint}>{tr(error)}</p>}
      {own && own.length > 0 && (
        <>
          <h3 className={styles.sub}>
            {tr('私有技能')}（{own.length}）
          </h3>
          <Card>
            {own.map(({ description, name }) => (
              <Row
                key={name}
                title={name}
                note={description}
                action={
                  armed === name ? (
                    <span className={styles.confirm}>
                      <Button
                        size="small"
                        kind="danger"
                        aria-description={name}
                        onClick={() => void skills.press(name)}
                      >
                        {tr('确认')}
                      </Button>
                    </span>
                  ) : (
                    <IconButton
                      icon="trash"
                      size={18}
                      tone="dim"
                      label={`${tr('删除')} ${name}`}
                      onClick={() => {
                        // Names the skill and the confirmation still due, as this click deletes
                        // nothing yet.
                        announce(`${tr('删除')} ${name} · ${tr('确认')}`)
                        void skills.press(name)
                      }}
                    />
                  )
                }
              />
            ))}
          </Card>
        </>
      )}
      {own?.length === 0 && !error && (
        <p className={styles.hint}>
          {tr(
            '还没有专属技能 —— 直接在和 TA 的对话里说「把这套流程存成技能」或「安装 xx 技能」,默认就装进这里,不会进代码世界。',
          )}
        </p>
      )}
      {own && (
        <>
          <h3 className={styles.sub}>
            {tr('继承 · 代码世界')}（{inherited.length}）
          </h3>
          <p className={styles.hint}>{inherited.join('、') || tr('(代码世界暂无启用的技能)')}</p>
        </>
      )}
    </Section>
  )
}
