import { defineComponent } from 'vue'
import { usePendingClaims } from './pending-claims'

/** Renders nothing. Mounted for every signed-in user to process claims that an earlier page started. */
export default defineComponent({
  setup() {
    usePendingClaims()
    return () => null
  },
})
