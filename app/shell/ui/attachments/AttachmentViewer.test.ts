// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import AttachmentViewer from './AttachmentViewer.vue'

test('a shown picture stays when its page is drawn again', async () => {
  // The stub never reports a size, so nothing here may wait for a resize.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // happy-dom does no layout and would report 0 for both sizes.
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(500)
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(500)
  const file = { name: '등록증.png', url: '/files/1.png' }
  const viewer = mount(AttachmentViewer, { props: { files: [file] } })
  const picture = viewer.find<HTMLImageElement>('.AttachmentImage')
  // No picture is really loaded, so its natural size is set by hand before the load event.
  Object.defineProperties(picture.element, { naturalWidth: { value: 300 }, naturalHeight: { value: 400 } })
  await picture.trigger('load')
  expect(viewer.find('.AttachmentNotice').exists()).toBe(false)
  // A copy with the same URL is a new object, but no second load event follows. State that was
  // reset on identity would bring the notice back.
  await viewer.setProps({ files: [{ ...file }] })
  expect(viewer.find('.AttachmentNotice').exists()).toBe(false)
})
