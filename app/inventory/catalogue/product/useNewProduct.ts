/*
 * Holds the form for registering a stock item, together with the category selection and the
 * picture preview, which live outside the form's fields. The selected category numbers are
 * resolved to categories through the loaded tree, and validation, the request and the oxygen check
 * all use that result. Dialogs for categories and web images write their answers back into the
 * same state.
 */
import { computed, ref } from 'vue'
import { $dialog, ask, openScreen, $toast } from '@/core'
import { useForm } from '@/shell/ui'
import { findCategory, subcategoriesOf, type Choice } from '../categories/category-tree'
import { useCategoryTree } from '../categories/useCategoryTree'
import { OXYGEN_RENTS, totalOf } from '../stock-item'
import {
  errorOf,
  isOxygenProduct as isOxygen,
  lacksRent,
  newProduct,
  registrationOf,
  type Picture,
} from './new-product'

/** `onRegistered` is called after the user has closed the success message. */
export function useNewProduct(onRegistered: () => void) {
  const categories = useCategoryTree()
  const allCategories = computed(() => categories.data ?? [])
  const selectedCategory1 = ref<Choice>('')
  const selectedCategory2 = ref<Choice>('')
  const imagePreview = ref('')
  const form = useForm({
    fields: { product: newProduct(), picture: null as Picture | null },
    question: '품목 등록을 닫을까요?',
    // `chosen` is declared further down, so this may run only after the setup has finished.
    check: ({ product }) => ({ product: errorOf(product, chosen.value) }),
    save: ({ product, picture }, request) =>
      ask('POST /registerProducts', registrationOf(product, chosen.value, picture), request),
    failed: '품목 등록 중 오류가 발생했습니다.',
    async done(_, { product }) {
      await $dialog.alert('success', '성공', '신규 품목이 성공적으로 등록되었습니다.')
      // An empty rent counts like 0, since Number(null) is 0. Items with the target '구입' don't get
      // the warning.
      if (lacksRent(product)) {
        $toast.warning(
          '대여가가 비어 있습니다',
          '주문서에 대여로 담으면 0원으로 들어갑니다. 품목 상세에서 대여가를 입력해 주세요.',
        )
      }
      onRegistered()
    },
  })
  const { product } = form.fields

  const category2List = computed(() => subcategoriesOf(allCategories.value, selectedCategory1.value))
  const chosen = computed(() => ({
    first: findCategory(allCategories.value, selectedCategory1.value),
    second: findCategory(category2List.value, selectedCategory2.value),
  }))
  const isOxygenProduct = computed(() => isOxygen(chosen.value))
  const computedAllQuantity = computed(() => totalOf(product))

  // Without a second argument the subcategory is cleared, since it belongs to the previous main
  // category.
  function chooseCategories(first: Choice, second: Choice = '') {
    selectedCategory1.value = first
    selectedCategory2.value = second
    // Only concentrators have a kind.
    if (!isOxygenProduct.value) product.name2 = ''
  }

  function onOxygenTypeChange() {
    // A kind without an entry in the table leaves the entered rent unchanged.
    product.price2 = OXYGEN_RENTS[product.name2] ?? product.price2
  }

  async function openCategories() {
    const added = await openScreen('product-category', {
      onCategoryUpdated: () => void categories.renew(),
    })
    // The new numbers can be resolved only once the tree contains them, so the renewal must finish
    // before they are selected. An empty list is also loaded again, even if nothing was added.
    if (added || !allCategories.value.length) await categories.renew()
    if (added) chooseCategories(added.category1Id, added.category2Id)
  }

  async function searchImage() {
    const found = await openScreen('image-search', {
      initialSearchQuery: product.name3,
    })
    if (!found) return
    // The full address goes into the request, while the preview shows the thumbnail that is
    // already loaded.
    form.fields.picture = { url: found.url, title: found.title }
    imagePreview.value = found.thumbnail
    await $dialog.alert('success', '성공', '이미지가 선택되었습니다.', { brief: true })
  }

  function setPicture(file: File | null, preview = '') {
    // A null file removes the picture, including one chosen from the web.
    form.fields.picture = file && { file }
    imagePreview.value = preview
  }

  return {
    form,
    product,
    categories,
    allCategories,
    category2List,
    selectedCategory1,
    selectedCategory2,
    imagePreview,
    isOxygenProduct,
    computedAllQuantity,
    chooseCategories,
    onOxygenTypeChange,
    openCategories,
    searchImage,
    setPicture,
  }
}
