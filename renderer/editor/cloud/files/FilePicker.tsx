import { Upload } from 'antd'
import type { ReactNode } from 'react'

interface FilePickerProps {
  readonly multiple?: boolean
  readonly onPick: (file: File) => void
  /** the button that opens the choice */
  readonly children: ReactNode
}

/** The kit only helps to choose; what is sent, and how, is ours. */
export function FilePicker({ multiple, onPick, children }: FilePickerProps) {
  return (
    <Upload
      multiple={multiple}
      showUploadList={false}
      beforeUpload={(file) => {
        onPick(file)
        return false
      }}
    >
      {children}
    </Upload>
  )
}
