import { defineComponent } from 'vue'
import { useBegunClaims } from './begun-claims'

/** Renders nothing. Mounted for every signed-in user to process claims that an earlier page started. */
export default defineComponent({
  setup() {
    useBegunClaims()
    return () => null
  },
})
