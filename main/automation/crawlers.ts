import { CrawlingService } from './scripts/crawling-service'

/** The program's only instance. */
export const crawlers = new CrawlingService()
