/*
 * Tests `useDocuments` against a fake server that keeps its files in `stored`: uploads, renaming,
 * types and deletion, mainly when a colleague has changed the same file meanwhile. Tests change
 * `stored` directly to act as that colleague, then compare the server's files with the list on
 * screen. The dialogs are replaced by spies, whose answers decide whether a conflict is
 * overwritten.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { OrderImage } from '@bridge/server'
import { $dialog, $toast } from '@/core'
import { fakeServer, refusal } from '@/testing/fake-server'
import type { OrderEditor } from '../record/order-editor'
import { useDocuments } from './useDocuments'

/** As on the server: newest first. */
let stored: OrderImage[]
/**
 * The spies are set up once for the whole file; `beforeEach` resets their calls and answers.
 */
const question = vi.spyOn($dialog, 'confirm')
const alert = vi.spyOn($dialog, 'alert')
/**
 * ID 1 belongs to the file that each test starts with. The counter isn't reset, so uploaded files
 * never share an ID.
 */
let id = 2
/**
 * `refuse` throws, so this returns a file or fails like a server that doesn't know the key.
 */
const byKey = (key: unknown) => stored.find((file) => file.key === key) ?? refuse()
const refuse = () => {
  throw refusal(404, '파일을 찾을 수 없습니다.')
}

beforeEach(() => {
  stored = [{ id: 1, key: 'a', fileName: '처방전.pdf', tag: '처방전' }]
  // Null is the answer of a user who cancels. Tests that want the change to go through set 'ok'.
  question.mockReset().mockResolvedValue(null)
  alert.mockReset().mockResolvedValue()
  fakeServer({
    'GET /getOrderImage/:orderId': () => ({ data: { images: stored.map((file) => ({ ...file })) } }),
    'POST /orderImageUpload/:orderId': async ({ images }) => {
      // Small files arrive first.
      await new Promise((resolve) => setTimeout(resolve, images.size))
      // Added at the front, as the list is newest first.
      stored.unshift({ id: id++, key: images.name, fileName: images.name })
      return { data: { imageUrls: [{ key: images.name }] } }
    },
    'PUT /orderImageUpdate': ({ imageKey, updateType, fileName, tag }) => {
      const file = byKey(imageKey)
      // A new name changes the key as well, from 'a' to 'a+' and then 'a++'; a new type leaves it
      // alone. Code that goes on using an old key therefore gets the 404.
      Object.assign(file, updateType === 'tag' ? { tag, fileName } : { fileName, key: `${imageKey}+` })
      return { data: { key: file.key } }
    },
    'POST /orderImageDelete': ({ imageKey }) => {
      stored.splice(stored.indexOf(byKey(imageKey)), 1)
    },
  })
})
afterEach(() => vi.clearAllMocks())

async function open() {
  const documents = useDocuments({ id: 7, notify: { imagesUploaded() {} } } as unknown as OrderEditor)
  await vi.waitFor(() => expect(documents.phase).toBe('ready'))
  return documents
}
const names = () => stored.map(({ fileName }) => fileName)

test('scanned pages are listed in their order', async () => {
  const documents = await open()
  // The first page is the largest and takes 30 ms, the last one 1 ms. Sent all at once, they would
  // arrive in reverse.
  const pages = [30, 20, 10, 1].map((size, page) => new File(['x'.repeat(size)], `${page + 1}쪽.pdf`))
  expect(await documents.add(pages)).toBe(true)
  // The newest file is listed first, so this order needs page 4 to be stored first and page 1
  // last.
  expect(documents.files.map(({ fileName }) => fileName)).toEqual([
    '1쪽.pdf',
    '2쪽.pdf',
    '3쪽.pdf',
    '4쪽.pdf',
    '처방전.pdf',
  ])
})

test('a refused file is not reported as stored', async () => {
  const documents = await open()
  const files = ['처방전.png', '신분증.heic'].map((name) => new File(['x'], name))
  expect(await documents.add(files)).toBe(false)
  // The file from the start and the PNG; the HEIC file is missing.
  expect(documents.files).toHaveLength(2)
  expect(alert).toHaveBeenCalledOnce()
  expect(alert).toHaveBeenCalledWith('error', '파일 업로드 실패', expect.stringMatching(/^신분증\.heic/))
})

test("a colleague's new name or type is replaced only after a confirmation", async () => {
  const documents = await open()
  documents.toggle(documents.files[0])
  // The key changes too, as it does when a colleague renames the file.
  Object.assign(stored[0], { key: 'b', fileName: '신분증.pdf', tag: '신분증' })

  expect(await documents.rename(documents.files[0], '처방전 2월')).toBe(false)
  // After the refusal the list shows the colleague's name instead of the typed one.
  expect([names(), documents.files[0].fileName]).toEqual([['신분증.pdf'], '신분증.pdf'])
  // The refused renaming has already brought the type '신분증' into the list, so another change is
  // needed for a second conflict.
  stored[0].tag = '위임장'
  await documents.setType(documents.files[0], '계약서')
  expect([stored[0].tag, documents.files[0].documentType]).toEqual(['위임장', '위임장'])
  expect(question).toHaveBeenCalledTimes(2)

  stored[0].fileName = '위임장.pdf'
  question.mockResolvedValue('ok')
  expect(await documents.rename(documents.files[0], '처방전 2월')).toBe(true)
  await documents.setType(documents.files[0], '처방전')
  // One '+' only, as the file was renamed once. The refused attempt never reached the server.
  expect(stored).toMatchObject([{ key: 'b+', fileName: '처방전 2월.pdf', tag: '처방전' }])
  // The document was ticked before all this and is still selected, with its new key and name.
  expect(documents.selected).toMatchObject([
    { key: 'b+', fileName: '처방전 2월.pdf', documentType: '처방전' },
  ])
})

test('an old document without an ID can be renamed twice', async () => {
  stored = [{ key: 'a', fileName: '처방전.pdf' }]
  const documents = await open()
  documents.toggle(documents.files[0])
  // Takes the file from the list in each round, because the first renaming replaces its key and
  // thereby its ID.
  for (const name of ['1월', '2월']) expect(await documents.rename(documents.files[0], name)).toBe(true)
  expect(documents.selected).toMatchObject([{ key: 'a++', fileName: '2월.pdf' }])
})

test('a document that a colleague has deleted leaves the list when it is changed or removed', async () => {
  // Keeps the message of `setType` from being shown; the other two changes report through dialogs.
  vi.spyOn($toast, 'error').mockReturnValue()
  const changes: ((documents: Awaited<ReturnType<typeof open>>) => Promise<unknown>)[] = [
    (documents) => documents.remove(documents.files[0]),
    (documents) => documents.rename(documents.files[0], '이름'),
    (documents) => documents.setType(documents.files[0], '계약서'),
  ]
  question.mockResolvedValue('ok')
  for (const change of changes) {
    stored = [{ id: 1, key: 'a', fileName: '처방전.pdf' }]
    const documents = await open()
    // Emptied after the list was loaded, so each change concerns a file that is still shown but no
    // longer stored.
    stored = []
    await change(documents)
    // The reload after a failure isn't awaited by the change, so the list may empty a little
    // later.
    await vi.waitFor(() => expect(documents.files).toEqual([]))
  }
})
