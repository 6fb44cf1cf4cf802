/*
 * Draws a file on the computer as a card, a picture or a sound with its card. HostFile describes
 * the way to the file as a road, and useAttachedFile gives back the facts, progress and note that
 * the card shows. Those facts also decide whether a picture is drawn, while a sound depends on its
 * name and on a source to play from. Without HostDocumentContext only an explaining card is left.
 */
import { useContext, useEffect, useEffectEvent, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { HostDocumentContext, type HostDocuments } from '#markdown/HostDocumentContext.ts'
import { FileCard } from '#media/cards/FileCard.tsx'
import { isHtmlName, previewKindOf } from '#shared/files/filePreview.ts'
import { audioNamePattern, imageExtPattern, imageMimeOf } from '#shared/files/mediaTypes.ts'
import { attachmentDisplayName } from '#shared/transcript/attachments/attachments.ts'
import { HostAudioSourceContext } from '../contexts.ts'
import { ChatImage } from '../media/ChatImage.tsx'
import { HostSound } from '../media/HostSound.tsx'
import type { FileRoad } from './AttachedFile.ts'
import { attachmentSizeLabel } from './attachmentSizeLabel.ts'
import styles from './attachments.module.css'
import { FileNote } from './FileNote.tsx'
import { useAttachedFile } from './useAttachedFile.ts'

/** A larger picture isn't fetched before somebody asks for it. */
const imageThumbMaxBytes = 8 * 1024 * 1024

interface Props {
  path: string
  /** Lets a sound be played here. */
  player?: boolean
}

/** A file that lies on the conversation's computer. */
export function HostFileAttachmentCard({ path, player = true }: Props) {
  const files = useContext(HostDocumentContext)
  // The path as key starts afresh for another file, so `isUnplayable` isn't carried over from the
  // last one.
  return files ? <HostFile key={path} path={path} player={player} files={files} /> : <FarFile path={path} />
}

/** Outside a conversation nobody can reach its computer. */
function FarFile({ path }: { path: string }) {
  const tr = useTr()
  const [isAsked, setIsAsked] = useState(false)
  const text = tr('这里还不能打开或保存电脑上的文件')
  return (
    <>
      <FileCard
        name={attachmentDisplayName(path)}
        size={0}
        state="not"
        meta={text}
        caption={null}
        onOpen={() => setIsAsked(true)}
      />
      <FileNote>{isAsked ? text : undefined}</FileNote>
    </>
  )
}

function HostFile({ path, player, files }: Required<Props> & { files: HostDocuments }) {
  const tr = useTr()
  const canPlay = useContext(HostAudioSourceContext) !== undefined
  const [isUnplayable, setIsUnplayable] = useState(false)
  const name = attachmentDisplayName(path)
  const road: FileRoad = {
    name,
    key: files.keyOf(path),
    goneText: '',
    // Keeps the rule that `look` never fails: a rejected or empty answer both become `unreadable`.
    look: async () => (await files.stat(path).catch(() => undefined)) ?? { unreadable: true },
    preview() {
      // HTML is settled by name before previewKindOf is asked. A name without a kind opens
      // nothing.
      const kind = isHtmlName(name) ? 'html' : previewKindOf(name)
      if (kind) files.openDocument({ path, name, kind })
    },
    async bring(way) {
      await files[way](path)
      return undefined
    },
  }
  const { file, open, facts, percent, note } = useAttachedFile(road)
  // Reads the road of the latest drawing, so the effect needn't subscribe again each time a new
  // road is built.
  const lookAgain = useEffectEvent(() => file.look(road))
  const isLost = facts?.unreadable === true
  // Listens for the computer's return only while the file is unreadable. Once a new look succeeds,
  // `isLost` turns false and the cleanup ends the subscription; if it fails again, the
  // subscription stays.
  useEffect(() => (isLost ? files.onReturn?.(() => void lookAgain()) : undefined), [isLost])

  // Used in three ways: alone, below the player, and as the fallback of a picture.
  const card = (
    <>
      <FileCard
        name={name}
        size={facts?.size ?? 0}
        state={percent === undefined ? 'not' : 'downloading'}
        pct={percent}
        meta={attachmentSizeLabel(facts, tr)}
        caption={files.where ? fillPlaceholders(tr('在「{name}」上'), { name: files.where }) : null}
        onOpen={open}
      />
      <FileNote>{note}</FileNote>
    </>
  )
  const size = facts?.size ?? 0
  // An unknown size counts as 0, so no picture is drawn until the facts are there. The limit
  // itself still passes: 8388608 bytes are drawn, 8388609 leave the plain card.
  if (imageExtPattern.test(name) && size > 0 && size <= imageThumbMaxBytes) {
    return <ChatImage img={{ mediaType: imageMimeOf(name), dataBase64: '', path }} fallback={card} />
  }
  // A sound that turned out unplayable falls back to the card alone, from which the file can still
  // be opened or saved.
  if (!player || !canPlay || isUnplayable || !audioNamePattern.test(path)) return card
  return (
    <>
      <div className={styles.player}>
        <HostSound path={path} onUnplayable={() => setIsUnplayable(true)} />
      </div>
      {card}
    </>
  )
}
