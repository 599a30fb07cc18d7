import { defineComponent } from 'vue'
import { useBegunClaims } from './begun-claims'

/** Shows nothing: it is there with every signed-in user, and records what became of the claims begun before. */
export default defineComponent({
  setup() {
    useBegunClaims()
    return () => null
  },
})
