/*
 * Builds the fixed set of outlines that a new running order can begin with. Each outline pairs
 * literal ids and slide types with texts that are looked up through the translation function
 * handed in by the caller. Nothing is cached or stored here, so the result depends on that
 * function alone, and texts already handed out don't follow a later change of language: that takes
 * another call.
 */
import type { TFunction } from 'i18next'
import type { SlideType } from '../../../bridge/records/program'

export interface ProgramTemplate {
  /**
   * Stays the same in every language, unlike the name, so a template can be recognised by it. A
   * further template needs its id in this union first, or the list below doesn't compile.
   */
  readonly id: 'sunday-worship' | 'prayer-meeting' | 'communion-sunday' | 'special-event'
  readonly name: string
  readonly description: string
  /**
   * Array order is the order of the service. An entry has no id and no content, so it isn't a
   * whole slide yet. Types repeat within a template: the prayer meeting runs lyrics, bible,
   * sermon, lyrics, announcement.
   */
  readonly items: readonly { readonly type: SlideType; readonly title: string }[]
}

/** The running orders to start from, with their texts in the language of this moment. */
export function getProgramTemplates(t: TFunction<'program'>): readonly ProgramTemplate[] {
  // Every call makes new objects, so two results are never equal by reference, even in the same
  // language. Templates share title keys: another wording for items.responseHymn shows in all
  // four.
  return [
    {
      id: 'sunday-worship',
      name: t('templates.sundayWorship.name'),
      description: t('templates.sundayWorship.description'),
      items: [
        { type: 'bible', title: t('items.callToWorship') },
        { type: 'lyrics', title: t('items.worship1') },
        { type: 'lyrics', title: t('items.worship2') },
        { type: 'lyrics', title: t('items.worship3') },
        { type: 'bible', title: t('items.responsiveReading') },
        { type: 'bible', title: t('items.mainScripture') },
        { type: 'sermon', title: t('items.sermonMessage') },
        { type: 'lyrics', title: t('items.responseHymn') },
        { type: 'announcement', title: t('items.announcements') },
        { type: 'lyrics', title: t('items.doxology') },
      ],
    },
    {
      id: 'prayer-meeting',
      name: t('templates.prayerMeeting.name'),
      description: t('templates.prayerMeeting.description'),
      items: [
        { type: 'lyrics', title: t('items.openingHymn') },
        { type: 'bible', title: t('items.prayerScripture') },
        { type: 'sermon', title: t('items.devotional') },
        { type: 'lyrics', title: t('items.responseHymn') },
        { type: 'announcement', title: t('items.intercession') },
      ],
    },
    {
      id: 'communion-sunday',
      name: t('templates.communionSunday.name'),
      description: t('templates.communionSunday.description'),
      items: [
        { type: 'bible', title: t('items.callToWorship') },
        { type: 'lyrics', title: t('items.worship1') },
        { type: 'lyrics', title: t('items.worship2') },
        { type: 'bible', title: t('items.communionScripture') },
        { type: 'lyrics', title: t('items.communionHymn') },
        { type: 'bible', title: t('items.mainScripture') },
        { type: 'sermon', title: t('items.communionMessage') },
        { type: 'lyrics', title: t('items.responseHymn') },
        { type: 'announcement', title: t('items.announcements') },
      ],
    },
    {
      id: 'special-event',
      name: t('templates.specialEvent.name'),
      description: t('templates.specialEvent.description'),
      items: [
        { type: 'video', title: t('items.openingVideo') },
        { type: 'announcement', title: t('items.welcomeAnnouncements') },
        { type: 'lyrics', title: t('items.worship1') },
        { type: 'lyrics', title: t('items.worship2') },
        { type: 'bible', title: t('items.mainScripture') },
        { type: 'sermon', title: t('items.specialMessage') },
        { type: 'lyrics', title: t('items.responseHymn') },
        { type: 'announcement', title: t('items.announcements') },
      ],
    },
  ]
}
