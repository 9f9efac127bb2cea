import { Modal } from 'antd'
import { getPreachingTypeInfo } from './preaching-types'

interface PreachingGuideModalProps {
  readonly open: boolean
  /** a key of the catalogue */
  readonly preachingType: string | null
  onClose(): void
}

/** Shows one way of preaching in full. */
export function PreachingGuideModal({ open, preachingType, onClose }: PreachingGuideModalProps) {
  const info = getPreachingTypeInfo(preachingType ?? undefined)
  return (
    <Modal open={open && info !== undefined} title={info?.name} footer={null} onCancel={onClose}>
      {info?.explain}
    </Modal>
  )
}
