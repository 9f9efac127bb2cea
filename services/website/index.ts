/*
 * Serves the website's pages as HTML, with texts chosen for each request. One route is opened for
 * each English path, and the position of that path in the list then picks the page from the chosen
 * texts, which pageHtml turns into markup. On the first page, an invitation found in the request
 * brings in a section with its code.
 */
import { Router } from 'express'
import { escapeText, layout, sendPage } from '../page'
import type { Domain } from '../platform'
import { inReadersLanguage } from '../readers-language'
import { linkedInvitation } from '../users/invitations'
import { type Section, type Site, type SitePage, site } from './texts'

const sectionHtml = ({ heading, text }: Section) =>
  `<h2>${escapeText(heading)}</h2>${
    typeof text === 'string'
      ? `<p>${escapeText(text)}</p>`
      : `<ul>${text.map((line) => `<li>${escapeText(line)}</li>`).join('')}</ul>`
  }`

function pageHtml({ language, pages }: Site, { path, title, intro, sections = [] }: SitePage): string {
  const links = pages
    .filter((other) => other.path !== path)
    .map((other) => `<a href="${other.path}">${escapeText(other.title)}</a>`)
  return layout(
    { language, title: `Selvane — ${title}` },
    `<p class="dim">${escapeText(intro ?? title)}</p>
    <article>${sections.map(sectionHtml).join('')}</article>
    <nav>${links.join('')}</nav>`,
  )
}

const siteFor = inReadersLanguage(site)

/** The first page with what a friend has to do. It doesn't tell whether there is such a code: guessers would ask it. */
function welcomeFriend({ invited, pages }: Site, code: string): SitePage {
  // The code goes in before the page is built, so sectionHtml escapes it together with the rest of
  // the line.
  const text = invited.text.map((line) => line.replace('{code}', code))
  return { ...pages[0], sections: [{ ...invited, text }] }
}

/** The product's website, to which the program's settings lead. */
function openRoutes(): Router {
  const router = Router()
  for (const [index, { path }] of site.english.pages.entries()) {
    router.get(path, async (request, response) => {
      const texts = await siteFor(request)
      // Other paths give false without looking for an invitation, and so show their page as
      // written.
      const invitation = path === '/' && linkedInvitation(request)
      sendPage(response, pageHtml(texts, invitation ? welcomeFriend(texts, invitation) : texts.pages[index]))
    })
  }
  return router
}

export const website: Domain = { openRoutes }
