/*
 * Shows the avatars, the text styles and the icons of the kit. The samples are built from lists by
 * plain mapping and hold no state.
 */
import { Icon } from '../icons/Icon.tsx'
import { type IconName, iconPaths } from '../icons/iconPaths.ts'
import { Avatar, IconFace } from '../kit/Avatar.tsx'
import styles from './KitPage.module.css'

/**
 * Spreading the string gives one name per character. The characters serve as React keys too, so
 * they must differ.
 */
const people = [...'林陈顾何周沈唐许阿小云山河木']
/**
 * Each role needs a custom property of that name: `body` becomes `var(--type-body)`.
 */
const roles = ['display', 'title', 'head', 'body', 'sub', 'note', 'micro', 'code'] as const

export const Faces = () => (
  <>
    <div className={styles.line}>
      {people.map((name) => (
        <Avatar key={name} name={name} size={40} />
      ))}
    </div>
    <div className={styles.line}>
      <IconFace icon="laptop" size={40} online />
      <IconFace icon="server" size={40} online={false} />
      <IconFace icon="robot" />
      <Avatar name="阿栗" squared />
      <Avatar name="山茶" squared sign="🌺" />
      <Avatar name="zhouyining" size={56} />
      <Avatar name="broken" picture="data:image/png;base64,AAAA" />
    </div>
  </>
)

export const Type = () =>
  roles.map((role) => (
    <p key={role} style={{ font: `var(--type-${role})`, marginBottom: 5 }}>
      我的工作空间 {role} 1,284
    </p>
  ))

/**
 * `Object.keys` returns plain strings, hence the cast. A new entry in `iconPaths` appears here by
 * itself.
 */
const names = Object.keys(iconPaths) as IconName[]

export const Icons = () => (
  <>
    <div className={styles.icons}>
      {names.map((name) => (
        <span key={name} title={name}>
          <Icon name={name} size={22} full />
        </span>
      ))}
    </div>
    <br />
    <div className={styles.icons}>
      {names.map((name) => (
        <Icon key={name} name={name} />
      ))}
    </div>
  </>
)
