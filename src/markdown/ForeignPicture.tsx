import { useState } from 'react'
import { mostPixels } from '#shared/media/pixelCount.ts'
import { isNumberBetween, isRecord } from '#shared/records.ts'
import { inAttribute } from '#shared/text/inAttribute.ts'
import { GuestFrame } from '#ui/GuestFrame.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './markdown.module.css'

interface Size {
  width: number
  height: number
}

const largest = 20_000

const pageOf = (url: string, alt: string) => `<!doctype html>
<style>body { margin: 0 } img { display: block; width: 100vw; height: 100vh; object-fit: contain; visibility: hidden }</style>
<img src="${inAttribute(url)}" alt="${inAttribute(alt)}" referrerpolicy="no-referrer"
  onload="if (naturalWidth * naturalHeight > ${mostPixels}) return onerror()
    style.visibility = 'visible'
    parent.postMessage({ width: naturalWidth, height: naturalHeight }, '*')"
  onerror="parent.postMessage('failed', '*')">`

/** A picture from any place of the web, in a frame of its own: the app itself fetches nothing from there. */
export function ForeignPicture({ url, alt }: { url: string; alt: string }) {
  const [size, setSize] = useState<Size | 'failed'>({ width: 300, height: 150 })
  if (size === 'failed') {
    return (
      <span className={styles.pictureName} title={url}>
        <Icon name="imageBroken" size={16} />
        {alt || new URL(url).host}
      </span>
    )
  }
  const { width, height } = size
  return (
    <GuestFrame
      html={pageOf(url, alt)}
      title={alt || new URL(url).host}
      className={styles.foreign}
      style={{
        width: `min(100%, ${width}px, 60vh * ${width / height})`,
        aspectRatio: `${width} / ${height}`,
      }}
      onMessage={(data) => setSize(readSize(data))}
    />
  )
}

function readSize(data: unknown): Size | 'failed' {
  const { width, height } = isRecord(data) ? data : {}
  return isNumberBetween(width, 1, largest) && isNumberBetween(height, 1, largest)
    ? { width, height }
    : 'failed'
}
