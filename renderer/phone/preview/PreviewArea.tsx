import { sendControl } from '../connection'
import { usePhone } from '../phone-store'
import { SyncPreviewDisplay } from './SyncPreviewDisplay'
import { SyncSermonDisplay } from './SyncSermonDisplay'

const goTo = (index: number) => sendControl('goto', index)

/** The whole current item at a glance. Its mark moves when the computer says so, not with the tap. */
export function PreviewArea() {
  const preview = usePhone((state) => state.preview)
  if (preview?.slideType !== 'sermon') return <SyncPreviewDisplay preview={preview} onItemClick={goTo} />
  return (
    <SyncSermonDisplay
      preview={preview}
      onItemClick={goTo}
      onNext={() => sendControl('next')}
      onPrev={() => sendControl('prev')}
    />
  )
}
