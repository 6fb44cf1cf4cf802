/*
 * The main sheet of the toolbar's controls: mode, mouse buttons, sound, picture and a few actions.
 * It keeps no state itself. What it shows comes from the desktop's store, and a press goes to a
 * method of the desktop, whose change comes back through the store. Fullscreen and disconnecting
 * are left to the caller through callbacks.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Row } from '#ui/kit/Row.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Switch } from '#ui/kit/Switch.tsx'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../../remoteTr.ts'
import type { OpenDesktop } from '../OpenDesktop.ts'
import { ConnectionDetails } from './ConnectionDetails.tsx'
import { qualityTexts } from './pictureTexts.ts'
import { SceneSheet } from './SceneSheet.tsx'
import { SoundRow } from './SoundRow.tsx'
import styles from './sheets.module.css'

interface Props {
  /**
   * Methods such as setMode, fit and closeSheet are handed on without their object, so they must
   * work when called without it.
   */
  desktop: OpenDesktop
  hostLabel: string
  fullscreen: boolean
  onToggleFullscreen: () => void
  onDisconnect: () => void
}

export function ControlsSheet({ desktop, hostLabel, fullscreen, onToggleFullscreen, onDisconnect }: Props) {
  const tr = useRemoteTr()
  // The mode and the mouse buttons belong to the view, quality and frame rate to the session's
  // snapshot. The help under the mode switch changes its first line with the mode; the two-finger
  // gestures are the same in both.
  const { snapshot, mode, showsMouseButtons } = useStore(desktop)
  // Makes a click handler that acts first and then closes the sheet. Fit and fullscreen use it;
  // releasing the keys leaves the sheet open, and can be pressed only while connected.
  const thenClose = (act: () => void) => () => {
    act()
    desktop.closeSheet()
  }
  return (
    <SceneSheet title={tr('操作')} subtitle={hostLabel} onClose={desktop.closeSheet}>
      <Segments
        label={tr('控制模式')}
        options={[
          { value: 'touch', label: tr('触控') },
          { value: 'mouse', label: tr('鼠标') },
        ]}
        value={mode}
        onChange={desktop.setMode}
      />
      <p className={styles.help}>
        {mode === 'mouse' ? tr('单指移动鼠标 · 轻点左键 · 长按拖拽') : tr('点击定位 · 单指拖动')}
        <br />
        {tr('双指轻点右键 · 双指滑动滚动')}
        <br />
        {tr('双指捏合缩放 · 缩放时移动画面')}
      </p>
      <div className={styles.single}>
        <Row
          title={tr('显示鼠标按键')}
          control={<Switch checked={showsMouseButtons} onChange={desktop.showMouseButtons} />}
        />
      </div>
      <div className={styles.group}>
        <SoundRow desktop={desktop} />
        <Row
          icon="monitor"
          title={tr('画质与帧率')}
          value={`${tr(qualityTexts[snapshot.quality].label)} · ${snapshot.frameRate} fps`}
          onClick={() => desktop.openSheet('quality')}
        />
      </div>
      <div className={styles.actions}>
        <Action icon="fit" label={tr('适应屏幕')} onClick={thenClose(desktop.fit)} />
        <Action
          icon="expand"
          label={fullscreen ? tr('退出全屏') : tr('横屏全屏')}
          onClick={thenClose(onToggleFullscreen)}
        />
        <Action
          icon="keyboard"
          label={tr('释放按键')}
          disabled={snapshot.phase !== 'connected'}
          onClick={desktop.releaseKeys}
        />
      </div>
      <ConnectionDetails desktop={desktop} />
      <button type="button" className={styles.disconnect} data-once onClick={onDisconnect}>
        {tr('断开连接')}
      </button>
    </SceneSheet>
  )
}

interface ActionProps {
  icon: IconName
  label: string
  /**
   * Left out, the button can be pressed.
   */
  disabled?: boolean
  onClick: () => void
}

/**
 * What isn't icon or label goes straight onto the button element, so a property added to
 * ActionProps ends up there too unless it is taken out here.
 */
const Action = ({ icon, label, ...rest }: ActionProps) => (
  <button type="button" {...rest}>
    <Icon name={icon} size={20} full />
    {label}
  </button>
)
