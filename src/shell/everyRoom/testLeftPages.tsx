/*
 * Lists pages that can be left, each with a way to open it, the steps taken there and perhaps some
 * last keys. An `open` takes what the test has at hand, such as `ctl`, and gives, at once or after
 * some waiting, a function that draws the page. That function gets `close` and hands it to the
 * page, so the page can take itself away.
 */
import { SketchDialog } from '#composer/sketch/SketchDialog.tsx'
import { FilePreviewScreen } from '#files/preview/FilePreviewScreen.tsx'
import { FileBrowserPage } from '#hosts/folders/FileBrowserPage.tsx'
import { ChipsPage } from '#im/chat/message/ChipsPage.tsx'
import { DiagramDialog } from '#markdown/code/DiagramDialog.tsx'
import { AvatarButton } from '#me/profile/AvatarButton.tsx'
import { paint } from '#media/gallery/paint.ts'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { BrowserViewerModal } from '#remote/browser/BrowserViewerModal.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { Step } from './testControls.ts'
import { chats, type Opens } from './testRooms.tsx'

interface LeftPage {
  open: Opens
  /** Somebody chooses or types something there. */
  steps: readonly Step[]
  /** Keys that are pressed last. */
  keys?: string
}

/**
 * The index starts at 0, so the text runs from 第 1 行 to 第 200 行.
 */
const lines = Array.from({ length: 200 }, (_, at) => `第 ${at + 1} 行`).join('\n')
const labels = { diagram: '图表', expand: '放大', zoom: '缩放', close: '关闭', failed: '', loading: '' }

/**
 * The sheet gets the `close` that `Opened` passes, which hides the dialog's own inside those
 * braces, so each layer is closed by itself.
 */
function Settings({ close }: { close: Close }) {
  const naming = useOver()
  return (
    <OverDialog label="设置" close={close}>
      <button type="button" onClick={() => naming.open(true)}>
        改名
      </button>
      <Opened over={naming}>
        {(_, close) => (
          <Sheet title="改名" close={close}>
            <input aria-label="名字" />
            <pre>{lines}</pre>
          </Sheet>
        )}
      </Opened>
    </OverDialog>
  )
}

/** Pages over whatever opened them. */
export const leftPages: Record<string, LeftPage> = {
  'a sheet over a page': {
    // The button has to be pressed first, because the field 名字 is inside the sheet that it opens.
    open: () => (close) => <Settings close={close} />,
    steps: ['改名', ['名字', '徒步']],
  },
  'words of a message': {
    open: chats((close) => <ChipsPage layer={{ kind: 'chips', text: '明天 八点 出发' }} onClose={close} />),
    steps: [/^明/],
  },
  'folders of a computer': {
    open:
      ({ ctl }) =>
      (close) => <FileBrowserPage ctl={ctl} computerId="pc-studio" defaultCwd="" onCancel={close} />,
    steps: [/^projects/, '新建文件夹…', [/文件夹/, '发票']],
  },
  'a drawing': {
    open: () => (close) => <SketchDialog draftKey="ye|s" onConfirm={async () => {}} onClose={close} />,
    steps: ['Aa 文字', '红色'],
  },
  'a picture': {
    // The picture is painted and gets its URL before the drawing function exists, so drawing again
    // shows the same picture instead of making a new one.
    async open() {
      const src = URL.createObjectURL(await paint(400, 300))
      return (close) => <ImageViewerPortal src={src} mediaType="image/jpeg" onClose={close} />
    },
    steps: [],
    keys: '+',
  },
  'the own face': {
    // This one has no use for `close`, since the button is part of a page and opens its picture by
    // itself.
    open:
      ({ ctl }) =>
      () => <AvatarButton ctl={ctl} />,
    steps: ['查看头像'],
  },
  'a file': {
    open: () => (close) => (
      <FilePreviewScreen name="a.txt" size={0} load={async () => new Blob([lines])} onClose={close} />
    ),
    steps: ['放大'],
  },
  'a diagram': {
    // The address `data:,` holds an empty document, so the size comes from `width` and `height`
    // alone.
    open: () => (close) => (
      <DiagramDialog picture={{ url: 'data:,', width: 3000, height: 3000 }} labels={labels} close={close} />
    ),
    steps: ['缩放 +'],
  },
  'the assistant’s browser': {
    // The computer is looked up once, outside the drawing function, and `as const` keeps
    // 'workspace' a literal type instead of any string.
    open({ ctl }) {
      const scope = { world: 'workspace', sessionId: 'workspace-main' } as const
      const computer = computerOf(ctl, 'pc-studio')
      return (close) => <BrowserViewerModal scope={scope} computer={computer} hostLabel="Mac" close={close} />
    },
    steps: [['网页地址', 'exam']],
  },
}
