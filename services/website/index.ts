import { type Request, Router } from 'express'
import { escapeText, layout, prefersChinese, sendPage } from '../page'
import type { Domain } from '../platform'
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

const TRADITIONAL = ['zh-TW', 'zh-HK', 'zh-MO', 'zh-Hant']

let traditional: Promise<Site> | undefined

/** Converted once, when the first reader comes: only characters differ. */
async function makeTraditional(): Promise<Site> {
  const { Converter } = await import('opencc-js')
  const convert = Converter({ from: 'cn', to: 'tw' })
  return { ...JSON.parse(convert(JSON.stringify(site.chinese))), language: 'zh-TW' }
}

async function chooseSite(request: Request): Promise<Site> {
  if (!prefersChinese(request)) return site.english
  if (!TRADITIONAL.includes(String(request.acceptsLanguages(...TRADITIONAL, 'zh')))) return site.chinese
  traditional ??= makeTraditional()
  return traditional
}

/** The product's website, to which the program's settings lead. */
function openRoutes(): Router {
  const router = Router()
  for (const [index, { path }] of site.english.pages.entries()) {
    router.get(path, async (request, response) => {
      const texts = await chooseSite(request)
      sendPage(response, pageHtml(texts, texts.pages[index]))
    })
  }
  return router
}

export const website: Domain = { openRoutes }
