// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import CalendarPanel from './CalendarPanel.vue'
import DateField from './DateField.vue'
import NumberField from './NumberField.vue'

test('a complete day applies while typing, an incomplete or out-of-range one does not', async () => {
  const field = mount(DateField, { props: { min: '2026-01-01' } })
  const input = field.find('input')
  // Seven digits are incomplete, and 2025-12-31 lies before `min`. Only the third text may emit,
  // so the list of all emitted values has a single entry.
  for (const typed of ['2026010', '20251231', '20260102']) {
    input.element.value = typed
    await input.trigger('input')
  }
  expect(field.emitted('update:modelValue')).toEqual([['2026-01-02']])
})

test.each([
  ['Enter', 'keydown.enter'],
  ['leaving the field', 'change'],
])('a typed day is reported as changed once, on %s', async (_, end) => {
  // A bound parent writes the new value back into the field, an unbound one leaves the prop as it
  // was. Counting the change must not depend on that.
  for (const isBound of [true, false]) {
    const field = mount(DateField, {
      props: isBound ? { 'onUpdate:modelValue': (modelValue: string) => field.setProps({ modelValue }) } : {},
    })
    const input = field.find('input')
    input.element.value = '20260102'
    await input.trigger('input')
    // Typing updates the model at once, but `change` waits until the entry is finished.
    expect(field.emitted('change')).toBeUndefined()
    await input.trigger(end)
    // A browser also fires `change` when the user leaves the field after Enter. This second event
    // must not report the same day again.
    await input.trigger('change')
    expect(field.emitted('change')).toEqual([['2026-01-02']])
  }
})

test('a chosen preset stays chosen at midnight', async () => {
  // 14:59:50 UTC is 23:59:50 in Korea, ten seconds before midnight. The component is imported only
  // after the clock is faked and the modules are reset, so that whatever it reads while loading
  // sees this time, too.
  vi.useFakeTimers({ now: new Date('2026-12-30T14:59:50Z') })
  vi.resetModules()
  const { default: DateRange } = await import('./DateRange.vue')
  // The first range equals today and therefore counts as the chosen preset. The second is the day
  // before, which matches no preset.
  const spans = ['2026-12-30', '2026-12-29'].map((day) => ({ start: day, end: day }))
  const ranges = spans.map((modelValue) => mount(DateRange, { props: { modelValue, presets: ['today'] } }))
  await vi.advanceTimersByTimeAsync(15_000)
  const tomorrow = { start: '2026-12-31', end: '2026-12-31' }
  // After 15 seconds it is 00:00:05 on the next day. The first range moves on to it, while the
  // second keeps its fixed day and emits nothing.
  expect(ranges.map((range) => range.emitted('preset'))).toEqual([[['today', tomorrow]], undefined])
  vi.useRealTimers()
})

// A weekday or time behind a full date is ignored. A span of two days and a year of two digits are
// ambiguous and give no value.
test.each([
  ['2027년 1월 5일', '2027-01-05'],
  ['2027. 1. 5. (화)', '2027-01-05'],
  ['2027-01-05 09:30:00', '2027-01-05'],
  ['2027-01-05 ~ 02-04', undefined],
  ['27-01-05', undefined],
])('a day pasted as "%s"', async (pasted, day) => {
  const field = mount(DateField)
  await field.find('input').setValue(pasted)
  await field.find('input').trigger('change')
  expect(field.emitted('update:modelValue')?.[0][0]).toBe(day)
})

test('Ctrl+Z restores the date or amount from before the edit', async () => {
  for (const [component, before, typed] of [
    [DateField, '2027-01-05', '20270206'],
    [NumberField, 89_000, '95500'],
  ] as const) {
    // The parent writes each value back, so by the time of the undo the prop already holds the
    // edited value. The field has to remember the earlier one itself.
    const field = mount(component as any, {
      props: {
        modelValue: before,
        'onUpdate:modelValue': (modelValue: unknown) => field.setProps({ modelValue }),
      },
    })
    const input = field.find('input')
    const shown = input.element.value
    await input.trigger('focus')
    // `setValue` fires `input` and then `change`, so the edit has been reported before Ctrl+Z is
    // pressed.
    await input.setValue(typed)
    expect(input.element.value).not.toBe(shown)
    await input.trigger('keydown', { key: 'z', code: 'KeyZ', ctrlKey: true })
    expect([input.element.value, field.emitted('update:modelValue')?.at(-1)]).toEqual([shown, [before]])
    // The edit was reported, so its undo is a change, too.
    expect(field.emitted('change')).toHaveLength(2)
    expect(field.emitted('change')?.at(-1)).toEqual([before])
  }
})

// The last column is the value that an `exact` field passes on for text it cannot accept: the text
// itself for a date, and for an amount a number, which is NaN if the text is none.
test.each([
  [DateField, '2027-01-05', '1231', '1231'],
  [DateField, '2027-01-05', '2027-02-30', '2027-02-30'],
  [NumberField, 89_000, '5만', NaN],
  [NumberField, 89_000, '12.5', 12.5],
])(
  '%# only a form with its own error texts receives other text',
  async (component, modelValue, typed, given) => {
    for (const exact of [false, true]) {
      const field = mount(component as any, {
        props: {
          modelValue,
          exact,
          'onUpdate:modelValue': (modelValue: unknown) => field.setProps({ modelValue }),
        },
      })
      const input = field.find('input')
      await input.setValue(typed)
      await input.trigger('change')
      // The typed text stays visible in both modes. Without `exact` the field marks itself invalid
      // and emits nothing. With it, the field stays valid and leaves the judgement to the form.
      expect([input.element.value, input.element.validity.valid]).toEqual([typed, exact])
      expect(field.emitted('update:modelValue')?.at(-1)).toEqual(exact ? [given] : undefined)
    }
  },
)

test('`days` limits the calendar but not typed dates, which the form validates', async () => {
  const field = mount(DateField, {
    props: { modelValue: '2026-01-05', days: ['2026-01-05', '2026-01-07'] },
    global: { stubs: { teleport: true } },
  })
  await field.find('input').trigger('click')
  const open = field.findAll('.days button:not(:disabled)').map((day) => day.text())
  expect(open).toEqual(['5', '7'])
  await field.find('input').setValue('20260106')
  // The 6th is disabled in the calendar, yet it is emitted when typed.
  expect(field.emitted('update:modelValue')?.[0]).toEqual(['2026-01-06'])
})

test('the calendar opens at the first available day, and arrow keys skip disabled days', async () => {
  const days = ['2999-03-02', '2999-03-04']
  const props = { modelValue: null, kind: 'date' as const, min: days[0], days }
  // The panel has to be in the document, since a detached element cannot take the focus.
  mount(CalendarPanel, { props, attachTo: document.body }).vm.focus()
  // The focus starts on the 2nd. The first step skips the 3rd, the next one stays on the 4th
  // because no later day is available, and the last returns to the 2nd.
  for (const [key, day] of [
    ['ArrowRight', '4'],
    ['ArrowRight', '4'],
    ['ArrowLeft', '2'],
  ]) {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    await nextTick()
    expect(document.activeElement!.textContent!.trim()).toBe(day)
  }
})
