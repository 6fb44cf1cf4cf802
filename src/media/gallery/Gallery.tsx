import type { ReactNode } from 'react'
import { Bubbles, Decks, Files, VideoBubbles } from './Cards.tsx'
import styles from './Gallery.module.css'
import { Pickers } from './Pickers.tsx'
import { Videos } from './Videos.tsx'
import { Viewers } from './Viewers.tsx'

/** Pictures, videos and files as messages carry them: open /src/media/gallery/ under `npm run dev`, with ?theme=dark and ?lang=en. */
export const Gallery = () => (
  <main className={styles.page}>
    <Part name="选照片" of={<Pickers />} />
    <Part name="看图" of={<Viewers />} />
    <Part name="播放" of={<Videos />} />
    <Part name="一叠照片" of={<Decks />} />
    <Part name="图片" of={<Bubbles />} />
    <Part name="视频" of={<VideoBubbles />} />
    <Part name="文件和位置" of={<Files />} />
  </main>
)

const Part = ({ name, of }: { name: string; of: ReactNode }) => (
  <section aria-label={name}>
    <h2 className={styles.name}>{name}</h2>
    {of}
  </section>
)
