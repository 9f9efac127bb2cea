import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { fetchPicture, findPicture } from '../picture-files'

/** Shows pictures from where they are; the text keeps the addresses that the preacher gave. */
export const Pictures = Extension.create({
  name: 'pictures',
  addProseMirrorPlugins: () => [new Plugin({ props: { nodeViews: { image: (node) => new Picture(node) } } })],
})

class Picture implements NodeView {
  readonly dom = document.createElement('img')

  constructor({ attrs }: Node) {
    const src = attrs.src ?? ''
    this.dom.alt = attrs.alt ?? ''
    this.dom.title = attrs.title ?? src
    this.show(src)
    fetchPicture(src).then(
      () => this.show(src),
      (error) => console.warn('[sermon] picture:', error),
    )
  }

  /** What still lies on the web can't be shown. */
  private show(address: string): void {
    const place = findPicture(address)
    if (!/^https?:/i.test(place)) this.dom.src = place
  }
}
