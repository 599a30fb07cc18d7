import { h, type FunctionalComponent } from 'vue'

/** A sentence with bold parts: "**bold**". */
export const Words: FunctionalComponent<{ text: string }> = ({ text }) =>
  text.split('**').map((part, at) => (at % 2 ? h('b', part) : part))
Words.props = ['text']
