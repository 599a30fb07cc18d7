import { CrawlingService } from './scripts/crawling-service'

/** The host of the crawler scripts: one for the program. */
export const crawlers = new CrawlingService()
