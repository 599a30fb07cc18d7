import { ref, type Ref } from 'vue'
import { SCREEN_QUERIES } from '../theme/tokens'

/** One for each question: the browser keeps whatever it is asked, and every window asks. */
const answers = new Map<string, Ref<boolean>>()

function ask(query: string): Ref<boolean> {
  const media = matchMedia(query)
  const answer = ref(media.matches)
  media.addEventListener('change', () => (answer.value = media.matches))
  answers.set(query, answer)
  return answer
}

/** Whether the window is at most as wide as a tablet (or another of the theme's widths). */
export const useNarrowScreen = (query: string = SCREEN_QUERIES.tablet): Readonly<Ref<boolean>> =>
  answers.get(query) ?? ask(query)
