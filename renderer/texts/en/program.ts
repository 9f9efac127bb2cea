/*
 * Holds the English wording of the program screens as plain nested data, without logic. A text is
 * found by its path through the groups, so `batch.selectAll` gives "Select All". The Chinese texts
 * decide which keys there are, and the type below makes this object follow them group by group.
 * Names in double braces are filled in by i18next from the values that the caller hands over.
 */
import type { zhCNProgram } from '../zh/program'
import type { English } from './english'

/**
 * A key that the Chinese texts have and this object lacks doesn't compile, and neither does an
 * extra one, except a text's own name with "_one". i18next picks that form for a count of 1:
 * `batch.selected` gives "1 item selected", while 0 and 3 fall back to the plain key, "0 items
 * selected" and "3 items selected". To the type a text is just a string, so it doesn't notice a
 * misspelled placeholder: keep `{{count}}`, `{{language}}`, `{{type}}` and `{{name}}` exactly as
 * callers pass them.
 */
export const enProgram: English<typeof zhCNProgram> = {
  title: 'Program',
  languageNotice: {
    title: 'The interface language may not match your system language',
    description:
      'Your system language was detected as {{language}}. If this is the language you want, you can switch with one click.',
    switchAction: 'Switch to {{language}}',
    keepAction: 'Keep current language',
  },
  toolbar: {
    playFromStart: 'Play from Start',
    playFromStartDesc:
      'Reset all items (Scripture, Lyrics, PPT, etc.) to the first page and jump to the beginning of the program.',
    exitOverview: 'Exit Overview',
    overview: 'Program Overview',
    import: 'Import',
    clearProgram: 'Clear Program',
    clearProgramConfirm: 'Are you sure you want to clear all content?',
    batchEdit: 'Batch Edit Styles',
    exitBatchEdit: 'Exit Batch Edit',
  },
  marks: {
    editing: '(editing... Esc cancels)',
    creating: '(adding... Esc cancels)',
  },
  batch: {
    selected: '{{count}} items selected',
    selected_one: '{{count}} item selected',
    selectAll: 'Select All',
    deselectAll: 'Deselect All',
  },
  list: {
    emptyTitle: 'Program is empty',
    emptyHint: 'Choose a way to get started',
    openProgram: 'Open Program',
    importProgram: 'Import from Another Program',
    useTemplate: 'Use Program Template',
    project: 'Project',
    editing: 'Editing',
    placeholderTag: 'Pending',
    placeholderNotFilled: 'This item has no content yet',
    nothingOpen: 'No projector is open yet: press F5, or click "Project" at the top right',
    fillContent: 'Fill Content',
    insertAfter: 'Insert Item After',
    insertPlaceholder: 'Enter {{type}} title, press Enter to confirm',
    profileOverride: 'Style override set for "{{name}}"',
  },
  types: {
    bible: 'Scripture',
    lyrics: 'Lyrics',
    announcement: 'Announcement',
    ppt: 'PPT',
    pdf: 'PDF',
    video: 'Video',
    image: 'Image',
    sermon: 'Sermon',
  },
  templateBrowser: {
    title: 'Program Templates',
    loadTemplate: 'Load Template',
    replaceProgram: 'Replace Current Program',
    appendToProgram: 'Append to Current Program',
  },
  templates: {
    sundayWorship: {
      name: 'Sunday Worship',
      description:
        'Standard Sunday worship flow (Call to Worship, Praise, Scripture, Sermon, Response, Announcements, Blessing)',
    },
    prayerMeeting: {
      name: 'Prayer Meeting',
      description: 'Prayer meeting flow',
    },
    communionSunday: {
      name: 'Communion Sunday',
      description: 'Sunday worship with communion',
    },
    specialEvent: {
      name: 'Special Event',
      description: 'Special event flow (with video, welcome)',
    },
  },
  items: {
    callToWorship: 'Call to Worship',
    worship1: 'Worship Song 1',
    worship2: 'Worship Song 2',
    worship3: 'Worship Song 3',
    responsiveReading: 'Responsive Reading',
    mainScripture: 'Main Scripture',
    sermonMessage: 'Sermon Message',
    responseHymn: 'Response Hymn',
    announcements: 'Announcements',
    doxology: 'Doxology / Amen',
    openingHymn: 'Opening Hymn',
    prayerScripture: 'Prayer Scripture',
    devotional: 'Devotional',
    intercession: 'Prayer Requests',
    communionScripture: 'Communion Scripture',
    communionHymn: 'Communion Hymn',
    communionMessage: 'Communion Message',
    openingVideo: 'Opening Video',
    welcomeAnnouncements: 'Welcome & Announcements',
    specialMessage: 'Special Message',
  },
}
