/*
 * Checks two separate things: that the props declared for a screen exist on its component, and
 * that the content policy admits only acceptable script sources. The first works purely on types,
 * by comparing `Screens` with what the loaders in `screens` import.
 */
import type { AllowedComponentProps, VNodeProps } from 'vue'
import { expect, expectTypeOf, test } from 'vitest'
import type { ScreenName, Screens } from '@/core/dialogs/screens'
import { contentPolicy } from '@/content-policy'
import type { screens } from '@/screens'

type LoadOf<Source> = Source extends { load: infer Load } ? Load : Source
/**
 * Takes the props from `$props` of the component's constructor. Vue's own props and the `show`
 * pair are removed, since an area does not declare them.
 */
type PropsOf<Name extends ScreenName> =
  LoadOf<(typeof screens)[Name]> extends () => Promise<{
    default: new (...args: never) => { $props: infer Props }
  }>
    ? Exclude<keyof Props, keyof VNodeProps | keyof AllowedComponentProps | 'show' | 'onUpdate:show'>
    : never
/** A screen without props has no names. */
type GivenNames<Props> = [NonNullable<Props>] extends [never] ? never : keyof NonNullable<Props>
type Misfit = {
  [Name in ScreenName]: [PropsOf<Name>] extends [never] // a wrapper that passes its props on
    ? never
    : Exclude<GivenNames<Parameters<Screens[Name]>[0]>, PropsOf<Name>> extends never
      ? never
      : Name
}[ScreenName]

test('every screen accepts the props its area declares (checked by types)', () => {
  expectTypeOf<Misfit>().toEqualTypeOf<never>()
})

test('scripts run only from the page and the configured services, and forms stay on the page', () => {
  const policy = contentPolicy({
    chat: { channelScript: 'https://chat.example/widget.js', supportScript: 'javascript:alert(1)' },
    postcodeScript: 'http://postcode.example/v2.js',
  })
  // The semicolon directly after the chat host proves that the `javascript:` and `http:` addresses
  // were dropped. The path `/widget.js` is gone too.
  expect(policy).toMatch(/^script-src 'self' 'wasm-unsafe-eval' https:\/\/chat\.example;/)
  // A planted form cannot send what is typed into it elsewhere.
  expect(policy).toContain("form-action 'self'")
})
