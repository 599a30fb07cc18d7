import { useQuery } from '@/shell/ui'
import { fetchCategories } from './category-tree'

/** The company's categories, for a window that offers them. */
export const useCategoryTree = () => useQuery(fetchCategories, '카테고리 목록을 불러오는데 실패했습니다.')
