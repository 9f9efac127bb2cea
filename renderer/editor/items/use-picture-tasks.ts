/*
 * Turns each way of getting picture files into one call of `run`: `load` fetches or copies them,
 * and `onDone` passes the resulting pages to the set's owner through `onAdd` or `onChange` and
 * reports success. All five actions share the task state of one form, so an action that gets no
 * task from it ends without doing anything. When a copy fails, `onDone` is skipped and the set
 * stays as it was.
 */
import { App } from 'antd'
import { useTranslation } from 'react-i18next'
import type { ImagePage } from '../../../bridge/records'
import { resourcesAPI } from '../../system/resources'
import { isExternal, type PageList, replacePages, selectedPages, toImagePage } from './image-pages'
import { getBaseFileName, toExternalImagePage } from './picture-files'
import {
  importAll,
  importDroppedFile,
  importPagePicture,
  importPastedFile,
  importShowPicture,
  usePictureFiles,
} from './use-picture-files'

interface PictureSet {
  /** the form that the pictures are for */
  readonly form: string
  readonly list: PageList
  /**
   * Takes a function instead of a finished list, so that a change can be applied to the list as it
   * is once the files have arrived.
   */
  onChange(change: (list: PageList) => PageList): void
  /** The title is for a set that has none yet. */
  onAdd(pages: readonly ImagePage[], title: string): void
}

const titleFromFile = (path: string) => getBaseFileName(toExternalImagePage(path, 0))

/** Everything that brings picture files into a set. */
export function usePictureTasks({ form, list, onChange, onAdd }: PictureSet) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const { isBusy, progress, run } = usePictureFiles(form)

  const choose = (storageMode: ImagePage['storageMode']) =>
    run({
      load: async (task) => {
        const paths = await resourcesAPI.selectImageFiles()
        // Either `map` hands on the position as the second argument: three chosen files get the
        // indexes 0, 1 and 2.
        const pages =
          storageMode === 'external'
            ? paths.map(toExternalImagePage)
            : (await importAll(task, paths, importShowPicture)).map(toImagePage)
        return { paths, pages }
      },
      onDone: ({ paths, pages }) => {
        // A dialog that was left without a choice is no failure, and `paths[0]` below needs at
        // least one file.
        if (paths.length === 0) return
        onAdd(pages, titleFromFile(paths[0]))
        const text = storageMode === 'external' ? 'image.addExternalSuccess' : 'image.addSuccess'
        message.success(t(text, { count: pages.length }))
      },
      failureText: t('image.replaceFailed'),
    })

  const takeDropped = (files: readonly File[]) => {
    // Other files among the pictures are left out silently: of two photos and a text file the
    // photos are taken. The error is for a drop without any picture.
    const pictures = files.filter(({ type }) => type.startsWith('image/'))
    if (pictures.length === 0) {
      message.error(t('importer.unsupportedType'))
      return
    }
    run({
      load: (task) => importAll(task, pictures, importDroppedFile),
      onDone: (copies) => {
        onAdd(copies.map(toImagePage), titleFromFile(pictures[0].name))
        message.success(t('image.addSuccess', { count: copies.length }))
      },
      failureText: t('image.replaceFailed'),
    })
  }

  const takePasted = (files: readonly File[]) => {
    const pastedAt = new Date()
    // The index keeps nameless pictures of one paste apart, since they share the same time.
    const named = files.map((file, index) => ({
      file,
      name: file.name || `pasted-image-${pastedAt.getTime()}-${index}.png`,
    }))
    run({
      load: (task) => importAll(task, named, ({ file, name }) => importPastedFile(file, name)),
      onDone: (copies) => {
        // The first five characters: 14:05:09 becomes 14:05.
        const time = pastedAt.toTimeString().slice(0, 'hh:mm'.length)
        const title = copies.length === 1 ? t('image.defaultTitle') : t('image.pastedTitle', { info: time })
        onAdd(copies.map(toImagePage), title)
        message.success(t('image.pastedSuccess', { count: copies.length }))
      },
      failureText: t('image.pasteFailed'),
    })
  }

  const replaceCurrent = () => {
    // Held from before the dialog opens, so that this page is the one replaced even if another has
    // become current meanwhile.
    const old = list.pages[list.currentPage]
    run({
      load: async () => {
        const [path, ...others] = await resourcesAPI.selectImageFiles()
        if (!path) return null
        if (others.length > 0) message.info(t('image.replaceOnlyFirst'))
        // The new page keeps the index and the kind of the old one: external stays external, and a
        // copy gives way to a copy.
        return isExternal(old)
          ? toExternalImagePage(path, old.index)
          : toImagePage(await importShowPicture(path), old.index)
      },
      onDone: (page) => {
        if (!page) return
        onChange((current) => replacePages(current, [{ old, page }]))
        message.success(t('image.replaceSuccess'))
      },
      failureText: t('image.replaceFailed'),
    })
  }

  const importSelected = () => {
    const external = selectedPages(list)
      .filter(isExternal)
      .sort((a, b) => a.index - b.index)
    run({
      load: (task) => importAll(task, external, importPagePicture),
      onDone: (copies) => {
        // `importAll` keeps the order of its sources, so the copy at a position belongs to the
        // external page at that same position.
        const replacements = copies.map(({ picture, copiedFrom }, position) => {
          const old = external[position]
          return { old, page: { ...toImagePage(picture, old.index), sourcePath: copiedFrom } }
        })
        onChange((current) => replacePages(current, replacements))
        message.success(t('image.importInternalSuccess', { count: copies.length }))
      },
      failureText: t('image.importInternalFailed'),
    })
  }

  return { isBusy, progress, choose, takeDropped, takePasted, replaceCurrent, importSelected }
}
