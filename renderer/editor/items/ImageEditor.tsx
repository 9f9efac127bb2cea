import { DownOutlined, PictureOutlined, PlusOutlined } from '@ant-design/icons'
import { App, Button, Dropdown, Input, Progress, Space } from 'antd'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { ImagePage, ImageSlide } from '../../../bridge/records'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { unlessEmpty } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'
import { PreferenceKeys } from '../../settings/store/boolean-preferences'
import { Field } from '../../ui/Field'
import { usePopup } from '../../ui/use-popup'
import { DismissibleNotice } from './DismissibleNotice'
import { DropArea } from './DropArea'
import { useEditContent, useFileItemDraft, useItemForm } from './drafts'
import { EditorCard } from './EditorCard'
import styles from './ImageEditor.module.css'
import { ImagePages } from './ImagePages'
import { addPages, NO_PAGES, openPages, type PageList } from './image-pages'
import { usePicturePaste } from './use-picture-paste'
import { usePictureTasks } from './use-picture-tasks'

const MAX_TITLE_LENGTH = 100

interface ImageEditorProps {
  readonly editingSlide: ImageSlide | null
}

/** Puts pictures together to a set that is shown one by one. */
export function ImageEditor({ editingSlide }: ImageEditorProps) {
  return <ImageForm key={editingSlide?.id ?? 'new'} editingSlide={editingSlide} />
}

interface ImageFields {
  readonly title: string
  readonly list: PageList
  /** what is looked at and selected in the form, which changes nothing of the item */
  readonly look: Partial<PageList>
  readonly style?: PartialSlideStyle
}

const EMPTY: ImageFields = { title: '', list: NO_PAGES, look: {} }

const fieldsOf = ({ title, pages = [], currentPage = 0, style }: ImageSlide): ImageFields => ({
  title,
  list: openPages(pages, currentPage),
  look: {},
  style,
})

function lookAt({ list, look }: ImageFields): PageList {
  const places = [look.currentPage ?? 0, ...(look.selection ?? [])]
  // An undo may have taken pictures away under the form.
  return places.every((place) => place in list.pages) ? { ...list, ...look } : list
}

function ImageForm({ editingSlide }: ImageEditorProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const isEditing = editingSlide !== null
  const form = useItemForm({ kind: 'image', slide: editingSlide, empty: EMPTY, read: fieldsOf })
  const { title, style } = form.fields
  const list = lookAt(form.fields)
  const { pages, currentPage } = list
  const setTitle = (title: string) => form.change({ title })
  const changeList = (update: (list: PageList) => PageList) =>
    form.change((fields) => {
      const { pages, ...look } = update(lookAt(fields))
      return { look, list: { ...fields.list, pages } }
    })
  const files = usePictureTasks({
    form: form.key,
    list,
    onChange: changeList,
    onAdd: (added, newTitle) =>
      form.change((current) => ({
        list: addPages(current.list, added),
        title: current.title.trim() ? current.title : newTitle,
      })),
  })
  const { isBusy, progress } = files
  usePicturePaste(isBusy, files.takePasted)

  const itemTitle = title.trim()
  const item = useMemo(
    () =>
      pages.length > 0 && itemTitle && !isBusy
        ? ({ type: 'image', title: itemTitle, pages, currentPage } as const)
        : null,
    [itemTitle, pages, currentPage, isBusy],
  )
  useFileItemDraft(item, form)
  const finishEdit = useEditContent(
    editingSlide,
    item && { title: itemTitle, pages, style: unlessEmpty(style) },
  )

  const finish = () => {
    if (!item) return
    if (isEditing) return finishEdit()
    useProgramStore.getState().addSlide({ ...item, currentPage: 0 })
    message.success(t('common:addedToProgram'))
    form.clear()
  }

  return (
    <DropArea isBusy={isBusy} onDrop={files.takeDropped}>
      <EditorCard
        title={t(isEditing ? 'image.editTitle' : 'image.createTitle')}
        isEditing={isEditing}
        form={form}
        onFinish={finish}
        canFinish={pages.length > 0 ? item !== null : undefined}
      >
        <EmbedNotice />
        <Field label={t('image.titlePlaceholder')}>
          {(id) => (
            <Input
              id={id}
              allowClear
              placeholder={t('image.titlePlaceholder')}
              maxLength={MAX_TITLE_LENGTH}
              value={title}
              onChange={(event) => setTitle(event.target.value)}
            />
          )}
        </Field>
        <div className={styles.choose}>
          <ChooseButton isBusy={isBusy} onChoose={files.choose} />
          <small>{t('image.pasteHint')}</small>
        </div>
        {progress && progress.total > 1 && (
          <div className={styles.progress} role="status">
            {progress.done + 1} / {progress.total}
            <Progress
              percent={(progress.done / progress.total) * 100}
              size={{ height: 4 }}
              showInfo={false}
            />
          </div>
        )}
        {pages.length > 0 ? (
          <ImagePages
            title={itemTitle}
            list={list}
            isBusy={isBusy}
            onChange={changeList}
            onTitle={setTitle}
            onReplaceCurrent={files.replaceCurrent}
            onImportSelected={files.importSelected}
          />
        ) : (
          <Button
            block
            type="dashed"
            icon={<PlusOutlined aria-hidden />}
            className={styles.firstPictures}
            loading={isBusy}
            onClick={() => files.choose('managed')}
          >
            {t('image.selectOrPaste')}
          </Button>
        )}
      </EditorCard>
    </DropArea>
  )
}

interface ChooseButtonProps {
  readonly isBusy: boolean
  onChoose(storageMode: ImagePage['storageMode']): void
}

/** Copies pictures into the library; its menu leaves them where they lie. */
function ChooseButton({ isBusy, onChoose }: ChooseButtonProps) {
  const { t } = useTranslation(['editor', 'common'])
  const menu = usePopup()
  return (
    <Space.Compact>
      <Button icon={<PictureOutlined aria-hidden />} loading={isBusy} onClick={() => onChoose('managed')}>
        {t('image.selectImages')}
      </Button>
      <Dropdown
        {...menu}
        autoFocus
        trigger={['click']}
        disabled={isBusy}
        menu={{
          items: [{ key: 'external', label: t('image.addExternal'), onClick: () => onChoose('external') }],
        }}
      >
        <Button
          icon={<DownOutlined aria-hidden />}
          aria-label={t('common:action')}
          aria-expanded={menu.open}
        />
      </Dropdown>
    </Space.Compact>
  )
}

/** Where the pictures go when the programme is saved. */
function EmbedNotice() {
  const { t } = useTranslation('editor')
  return (
    <DismissibleNotice
      preference={PreferenceKeys.imageEmbedNoticeDismissed}
      title={t('image.embedNoticeTitle')}
    >
      <p>{t('image.embedNoticeDesc')}</p>
    </DismissibleNotice>
  )
}
