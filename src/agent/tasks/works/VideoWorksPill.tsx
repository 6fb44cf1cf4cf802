/*
 * Asks the computer for the videos made in the working folder and shows a chip with their number,
 * which opens a sheet with one project at a time. An effect decides when to scan, the scan stores
 * the projects together with the folder they came from, and the rendering picks one of them for
 * ArtifactView. That view is keyed by the project's folder: useHostFile and SourcePage keep their
 * last result when only the path changes, so without the key another project could show the former
 * one's film or page.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { ArtifactView } from './ArtifactView.tsx'
import { readVideoProjects, type VideoProject } from './readVideoProjects.ts'
import styles from './works.module.css'

interface Props {
  ctl: MultiNodeController
  host: string
  /** The conversation's working folder. */
  cwd: string
  /** The assistant works: there may be something new when it is done. */
  running: boolean
}

interface Found {
  projects: readonly VideoProject[]
  folder: string
}

/** The videos that the assistant has made in the working folder. */
export function VideoWorksPill({ ctl, host, cwd, running }: Props) {
  const tr = useTr()
  // The folder tells whose projects these are. After cwd has changed, the old ones stay until the
  // scan of the new folder has ended.
  const [{ projects, folder }, setFound] = useState<Found>({ projects: [], folder: cwd })
  const looking = useOver()
  const isOpen = useStore(looking, ({ now }) => now !== undefined)
  const [chosen, setChosen] = useState<string>()
  const isThere = useController(ctl, () => ctl.reachOf(host) === 'there')

  // An effect event reads the current cwd and folder without making them reasons to scan. A failed
  // scan counts as no reply: for the same folder the list stays, for another one it becomes empty.
  const scan = useEffectEvent(async (isWanted: () => boolean) => {
    const reply = await computerOf(ctl, host)
      .command('artifacts.scan', { baseDir: cwd })
      .catch(() => undefined)
    // What couldn't be read again stays, for somebody may be watching it.
    if (isWanted() && (reply || folder !== cwd)) setFound({ projects: readVideoProjects(reply), folder: cwd })
  })
  // Scans when the computer comes back, the folder changes, the assistant finishes, or the sheet
  // opens or closes. The cleanup withdraws the wish for the running scan, so a late reply can't
  // overwrite that of a newer one.
  useEffect(() => {
    if (!isThere || !cwd || running) return
    let isWanted = true
    void scan(() => isWanted)
    return () => {
      isWanted = false
    }
  }, [isThere, cwd, running, isOpen])

  // A choice that the last scan no longer holds falls back to the first project. With no project
  // at all the chip and an open sheet both go.
  const project = projects.find(({ dir }) => dir === chosen) ?? projects[0]
  if (!project) return null
  return (
    <>
      <Chip
        icon="video"
        aria-haspopup="dialog"
        title={tr('看电脑上做好的视频作品')}
        onClick={() => looking.open(true)}
      >
        {tr('作品')} {projects.length}
      </Chip>
      <Opened over={looking}>
        {(_, close) => (
          <Sheet title={tr('作品')} close={close} tall>
            {projects.length > 1 && (
              <div className={styles.tabs}>
                <Strip>
                  {projects.map(({ dir, name }) => (
                    <Chip key={dir} selected={dir === project.dir} onClick={() => setChosen(dir)}>
                      {name}
                    </Chip>
                  ))}
                </Strip>
              </div>
            )}
            <ArtifactView key={project.dir} ctl={ctl} host={host} project={project} />
          </Sheet>
        )}
      </Opened>
    </>
  )
}
