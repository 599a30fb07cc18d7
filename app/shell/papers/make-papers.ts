/*
 * Renders each record in a short-lived app, copies its finished documents and turns all copies
 * into one PDF at the end. A record that fails is noted and the others go on, but an error already
 * reported to the user ends the whole run. All records share one desk, so a stamp that has loaded
 * serves them all.
 */
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { failureReason, isReported, makePdf, type RunOutcome } from '@/core'
import { globalObjectPlugin } from '@/core/page/plugin'
import { createDesk, DESK, type Desk } from './desk'
import { copyPaper, printedDocument } from './printed'

const FAULT = '문서를 만들지 못했습니다.'

/** Renders the documents of one record off-screen and returns copies of them. */
async function renderCopies<Form>(papers: Component, form: Form, desk: Desk): Promise<HTMLElement[]> {
  const place = document.createElement('div')
  place.dataset.screen = 'aside'
  document.body.append(place)
  const record = ref(form)
  const app = createApp(() =>
    h(papers, {
      modelValue: record.value,
      'onUpdate:modelValue': (changed: typeof record.value) => (record.value = changed),
    }),
  )
  app.use(globalObjectPlugin).provide(DESK, desk)
  let fault: unknown
  // Vue passes errors from rendering to this handler, so `mount` does not throw them. The first
  // one is kept and thrown below, before a broken document is copied.
  app.config.errorHandler = (error) => (fault ??= error)
  try {
    app.mount(place)
    await nextTick()
    await desk.ensureStamp()
    // Lets a stamp that has just loaded reach the page, so that its image is among those awaited
    // next.
    await nextTick()
    // A picture that cannot be decoded does not fail the record.
    const pictures = [...place.querySelectorAll('img')].map((picture) => picture.decode().catch(() => {}))
    await Promise.all([document.fonts.ready, ...pictures])
    if (fault) throw fault
    if (!desk.papers.length) throw new Error('The component holds no <Paper>')
    return desk.papers.map(({ element }) => copyPaper(element))
  } finally {
    // The desk outlives this app, so the papers must leave `desk.papers` on unmounting, or the
    // next record would copy them again.
    app.unmount()
    place.remove()
  }
}

/**
 * Renders many records off-screen into one PDF. `component` takes the record as `v-model`, as in a window. `outcome`
 * names the failures, `made` holds the records in the PDF, in order; `pdf` is null if there are none.
 */
export async function makePapers<Form>(
  fileName: string,
  component: Component,
  forms: readonly Form[],
  nameOf: (form: Form) => string,
): Promise<{ pdf: File | null; outcome: RunOutcome; made: Form[] }> {
  const outcome: RunOutcome = { total: forms.length, done: 0, notes: [], failures: [] }
  const addFailure = (form: Form, error: unknown) => {
    // Thrown out of the loop's `catch`, this ends `makePapers`.
    if (isReported(error)) throw error
    console.error(FAULT, (error as Error).message)
    outcome.failures.push(`${nameOf(form)}: ${failureReason(error, FAULT)}`)
  }
  const desk = createDesk()
  await document.fonts.ready
  const copies: HTMLElement[] = []
  const done: Form[] = []
  for (const form of forms) {
    try {
      copies.push(...(await renderCopies(component, form, desk)))
      done.push(form)
    } catch (error) {
      addFailure(form, error)
    }
    // Keeps the page responsive.
    await new Promise((resolve) => setTimeout(resolve))
  }
  if (!done.length) return { pdf: null, outcome, made: [] }
  try {
    const pdf = await makePdf(fileName, printedDocument(copies, fileName.replace(/\.pdf$/, '')))
    // Set only once the PDF exists. If making it fails, each rendered record becomes a failure
    // too: of three records with one broken, `done` stays 0 and `failures` names all three.
    outcome.done = done.length
    return { pdf, outcome, made: done }
  } catch (error) {
    done.forEach((form) => addFailure(form, error))
    return { pdf: null, outcome, made: [] }
  }
}
