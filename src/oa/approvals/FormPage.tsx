/*
 * Sets a page header above a content block, which holds the given parts and then the foot. No
 * state is kept here: the title, organisation and back handler go on to the header as they are,
 * and the foot's element goes to bottomBar as its ref.
 */
import type { ReactNode } from 'react'
import { bottomBar } from '#ui/KnownElements.ts'
import { OaPageHeader } from '../kit/OaPageHeader.tsx'
import type { Organisation } from '../Organisation.ts'
import styles from './FormPage.module.css'

interface Props {
  title: string
  organisation: Organisation
  back: () => void
  /** Stays in sight below the form. */
  foot: ReactNode
  children: ReactNode
}

/** A long form with what sends it. */
export const FormPage = ({ title, organisation, back, foot, children }: Props) => (
  <div className={styles.page}>
    <OaPageHeader title={title} organisation={organisation} back={back} />
    <div className={styles.content}>
      {children}
      <div ref={bottomBar} className={styles.foot}>
        {foot}
      </div>
    </div>
  </div>
)
