import { h, type FunctionalComponent } from 'vue'

/** A sentence in which what stands between two "**" is bold. */
export const Words: FunctionalComponent<{ text: string }> = ({ text }) =>
  text.split('**').map((part, at) => (at % 2 ? h('b', part) : part))
Words.props = ['text']
