import { Input, type InputRef } from 'antd'
import { type RefObject, type SyntheticEvent, useEffect, useRef } from 'react'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'

interface InlineFieldProps {
  readonly label: string
  readonly initialText?: string
  readonly placeholder?: string
  readonly className?: string
  /** what a click somewhere else does with the text */
  readonly whenLeft: 'confirm' | 'cancel'
  readonly returnFocusTo: RefObject<HTMLElement | null>
  /** Gets the text without the white space around it; a blank one is never confirmed. */
  readonly onConfirm: (text: string) => void
  readonly onClose: () => void
  /** Hears each letter. */
  readonly onType?: (text: string) => void
}

const stop = (event: SyntheticEvent) => event.stopPropagation()

/** Asks for one line of text right in the running order. */
export function InlineField(props: InlineFieldProps) {
  const { label, initialText, placeholder, className, whenLeft, returnFocusTo, onConfirm, onClose, onType } =
    props
  const field = useRef<InputRef>(null)
  const isSettled = useRef(false)

  const settle = (how: 'confirm' | 'cancel') => {
    if (isSettled.current) return
    isSettled.current = true
    const text = field.current?.input?.value.trim()
    if (how === 'confirm' && text) onConfirm(text)
    onClose()
  }

  useEscapeToClose(true, () => settle('cancel'), ESCAPE_PRIORITY.INPUT_BUFFER)

  useEffect(() => {
    field.current?.focus({ cursor: 'all' })
    return () => {
      // Closed by a key, the field leaves the focus nowhere.
      if (document.activeElement === document.body) returnFocusTo.current?.focus({ preventScroll: true })
    }
  }, [returnFocusTo])

  return (
    <Input
      ref={field}
      size="small"
      className={className}
      aria-label={label}
      placeholder={placeholder}
      defaultValue={initialText}
      onChange={(event) => onType?.(event.target.value)}
      onPressEnter={(event) => {
        event.stopPropagation()
        settle('confirm')
      }}
      onBlur={() => settle(whenLeft)}
      onClick={stop}
      onDoubleClick={stop}
      onContextMenu={stop}
    />
  )
}
