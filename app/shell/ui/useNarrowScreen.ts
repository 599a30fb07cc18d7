import { onScopeDispose, ref, type Ref } from 'vue'
import { SCREEN_QUERIES } from '../theme/tokens'

/** Whether the window is at most as wide as a tablet. */
export function useNarrowScreen(): Readonly<Ref<boolean>> {
  const media = matchMedia(SCREEN_QUERIES.tablet)
  const narrow = ref(media.matches)
  const update = () => (narrow.value = media.matches)
  media.addEventListener('change', update)
  onScopeDispose(() => media.removeEventListener('change', update))
  return narrow
}
