/*
 * Puts one of two questions to the operator: what becomes of unsaved work, or where to go on in a
 * file that waits to be opened. Which one is asked follows from `useFileState`, and a waiting file
 * goes first. Answers about unsaved work go to the functions of `left-work`, which change the
 * shared list this dialog is drawn from, so it disappears when that list is empty. Answers about
 * the position go to `useFileOperations`.
 */
import { App, Button, Modal, Popconfirm, Radio } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { describe, say } from '../../../bridge/say'
import { putIntoWords } from '../../texts/from-main'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { nameLeftEdits } from '../items/form-drafts'
import { useFileState } from './file-state'
import styles from './files.module.css'
import { decideLater, dropUnsavedWork, takeBack } from './left-work'
import { findResumeIndex } from './resume'
import type { UnsavedWork } from './unsaved-work'
import { useFileOperations } from './use-file-operations'
import { nameOfSetAside } from './use-set-aside-notice'

/** A service left in the middle of a song can go on there. */
export function ResumePrompt() {
  const unsavedWork = useFileState((state) => state.unsavedWork)
  // Whoever has just opened a file is asked about that.
  const isOpening = useFileState((state) => state.pendingOpen !== null)
  // With nothing to ask, `PositionQuestion` is rendered all the same, and its own `open` keeps it
  // shut.
  return unsavedWork.length > 0 && !isOpening ? (
    <UnsavedWorkQuestion works={unsavedWork} />
  ) : (
    <PositionQuestion />
  )
}

/** It has to be answered: whatever is done behind it would take the place of the work. */
function UnsavedWorkQuestion({ works }: { readonly works: readonly UnsavedWork[] }) {
  const { t, i18n } = useTranslation('common')
  const { message } = App.useApp()
  // Holds the work itself and not its index, so the choice stays right when others leave the list.
  const [chosen, choose] = useState(works[0])
  const [isTaking, setTaking] = useState(false)
  // The chosen work may have been dropped since. With b chosen from [a, b], dropping b leaves [a],
  // and a is selected. `works` has at least one entry here, as `ResumePrompt` checks the length
  // first.
  const work = works.includes(chosen) ? chosen : works[0]
  const others = works.filter((other) => other !== work)
  const { isDirty, hasLooseWords } = work.copy
  // Picks the title, and whether a hint about changes is shown. Loose words alone get the unsaved
  // title with the hint for loose words; when the programme is dirty too, the general hint wins.
  const isUnsaved = isDirty || hasLooseWords
  const describeWork = ({ copy, savedAt }: UnsavedWork) => {
    const cloudName = copy.cloudFile?.fileName ?? null
    const name = nameOfSetAside({ filePath: copy.filePath, cloudName })
    const time = new Date(savedAt).toLocaleString(i18n.language, { dateStyle: 'medium', timeStyle: 'short' })
    return t('titleBar.unsavedInfo', { name, time, count: copy.document.program?.length ?? 0 })
  }
  const take = async () => {
    // A loading button takes no clicks, so a double click can't start a second restore while the
    // first one runs.
    setTaking(true)
    try {
      // Success ends in `decideLater`, which empties the list and so removes this dialog. When the
      // copy can't be read, the error comes before that, and the question stays for another
      // answer.
      await takeBack(work)
      const left = nameLeftEdits()
      if (left) message.info(t('titleBar.leftEditNotSaved', { name: left }), FAILURE_SECONDS)
    } catch (error) {
      console.error('[files] the unsaved work could not be restored:', error)
      message.error(putIntoWords(say('open-failed', { reason: describe(error) })))
    } finally {
      // Needed after a failure above all: the dialog is still there, and its button would stay
      // busy for good.
      setTaking(false)
    }
  }

  // Cross, Escape and a click on the mask are switched off, which leaves the footer as the way
  // out. `others` is an array made by this render, so dropping them one by one skips none while
  // the shared list shrinks. The radio values are indexes into `works`: of three works, value 2
  // picks `works[2]`.
  return (
    <Modal
      open
      title={t(isUnsaved ? 'titleBar.unsavedTitle' : 'titleBar.brokenOffTitle')}
      closable={false}
      keyboard={false}
      mask={{ closable: false }}
      footer={[
        others.length > 0 && (
          <Popconfirm
            key="drop-others"
            title={t('titleBar.unsavedDropOthersHint')}
            okText={t('titleBar.unsavedDrop')}
            onConfirm={() => others.forEach(dropUnsavedWork)}
          >
            <Button className={styles.others} type="link" danger>
              {t('titleBar.unsavedDropOthers', { count: others.length })}
            </Button>
          </Popconfirm>
        ),
        // Whoever sits here today may not be who has typed it, and another version may read what this one can't.
        <Button key="later" onClick={decideLater}>
          {t('titleBar.later')}
        </Button>,
        <Button key="drop" onClick={() => dropUnsavedWork(work)}>
          {t('titleBar.unsavedDrop')}
        </Button>,
        <Button key="take" type="primary" autoFocus loading={isTaking} onClick={take}>
          {t('titleBar.unsavedTake')}
        </Button>,
      ]}
    >
      {isUnsaved && <p>{t(isDirty ? 'titleBar.unsavedHint' : 'titleBar.looseWordsHint')}</p>}
      {work.hasScreens && <p>{t('titleBar.screensHint')}</p>}
      {work.hasPhones && <p>{t('titleBar.phonesHint')}</p>}
      {works.length === 1 ? (
        <p className={styles.secondary}>{describeWork(work)}</p>
      ) : (
        <>
          <p>{t('titleBar.unsavedSeveral')}</p>
          <Radio.Group
            vertical
            className={styles.works}
            value={works.indexOf(work)}
            options={works.map((other, value) => ({ value, label: describeWork(other) }))}
            onChange={(event) => choose(works[event.target.value])}
          />
        </>
      )}
    </Modal>
  )
}

/**
 * Draws from `pendingOpen` alone. Cancel, the mask and Escape share `closeResumePrompt`, so they
 * mean the same answer.
 */
function PositionQuestion() {
  const { t } = useTranslation('common')
  const { pendingOpen, saving } = useFileState()
  const { closeResumePrompt, handleResumeContinue, handleResumeFromStart } = useFileOperations()
  // Undefined when no file waits or the index points at no slide. The text then says that no
  // position is known, as it does for a slide that isn't lyrics. Sections count from 0, so a
  // `currentSection` of 2 is shown as 3.
  const resumeSlide = pendingOpen?.program.program[findResumeIndex(pendingOpen.program)]

  // A hook can't be called conditionally, so whether the dialog is open goes in as an argument.
  useEscapeToClose(pendingOpen !== null, closeResumePrompt, ESCAPE_PRIORITY.MODAL)

  return (
    <Modal
      open={pendingOpen !== null}
      title={t('titleBar.resumeTitle')}
      mask={{ closable: !saving }}
      destroyOnHidden
      onCancel={closeResumePrompt}
      footer={[
        <Button key="cancel" onClick={closeResumePrompt}>
          {t('cancel')}
        </Button>,
        <Button key="start" onClick={handleResumeFromStart}>
          {t('titleBar.resumeFromStart')}
        </Button>,
        <Button key="continue" type="primary" autoFocus onClick={handleResumeContinue}>
          {t('titleBar.resumeContinue')}
        </Button>,
      ]}
    >
      <p>{t('titleBar.resumeHint')}</p>
      <p className={styles.secondary}>
        {resumeSlide?.type === 'lyrics'
          ? t('titleBar.resumeInfo', { title: resumeSlide.title, section: resumeSlide.currentSection + 1 })
          : t('titleBar.resumeUnavailable')}
      </p>
    </Modal>
  )
}
