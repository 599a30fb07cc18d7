import { computed, useAttrs, type HTMLAttributes } from 'vue'

/** For a field inside a box: class and style belong to the box, everything else (ids, labels, listeners) to the field. */
export function useFieldAttrs() {
  const attrs = useAttrs()
  return {
    box: computed(
      () => ({ class: attrs.class, style: attrs.style }) as Pick<HTMLAttributes, 'class' | 'style'>,
    ),
    field: computed(() => {
      const { class: _class, style: _style, ...rest } = attrs
      return rest
    }),
  }
}
