/*
 * Opens confirm dialogs through the kit's app context and keeps those still open in a stack,
 * newest last. Escape takes the newest off and destroys it; one that closes otherwise removes
 * itself.
 */
import { App, type ModalFuncProps } from 'antd'
import { useCallback, useId, useRef } from 'react'
import { ESCAPE_PRIORITY, useEscapeHandler } from './escape-chain'

interface OpenDialog {
  destroy(): void
}

/** Asks or tells something in a small dialog over whatever is open. Escape closes it first. */
export function useQuestion(): (question: ModalFuncProps) => OpenDialog {
  const { modal } = App.useApp()
  const open = useRef<OpenDialog[]>([])
  useEscapeHandler(
    useId(),
    () => {
      const newest = open.current.pop()
      newest?.destroy()
      return newest !== undefined
    },
    ESCAPE_PRIORITY.MODAL - 1,
  )
  return useCallback(
    (question) => {
      const dialog = modal.confirm({
        ...question,
        // Stands after the spread to replace the question's own `afterClose`, which is called from
        // here instead.
        afterClose: () => {
          open.current = open.current.filter((other) => other !== dialog)
          question.afterClose?.()
        },
      })
      open.current.push(dialog)
      return dialog
    },
    [modal],
  )
}
