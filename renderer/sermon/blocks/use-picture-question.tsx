import { App, Input } from 'antd'

/** Asks where a picture lies; nothing when nobody says. */
export function usePictureQuestion(): () => Promise<string | undefined> {
  const { modal } = App.useApp()
  return async () => {
    let address = ''
    const question = modal.confirm({
      title: '输入图片 URL:',
      icon: null,
      // The field has the focus.
      autoFocusButton: null,
      okText: '插入',
      cancelText: '取消',
      content: (
        <Input
          autoFocus
          aria-label="图片 URL"
          onChange={({ target }) => {
            address = target.value
          }}
          onPressEnter={() => {
            answer(true)
            question.destroy()
          }}
        />
      ),
      onOk: () => answer(true),
      onCancel: () => answer(false),
    })
    let answer = (_isGiven: boolean) => {}
    return new Promise((resolve) => {
      // Windows copies the path of a file in quotation marks.
      const readAddress = () => address.trim().replace(/^"(.*)"$/, '$1')
      answer = (isGiven) => resolve((isGiven && readAddress()) || undefined)
    })
  }
}
