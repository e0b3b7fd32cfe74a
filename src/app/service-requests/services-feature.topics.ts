import type { ServiceOffering } from './service-request';

declare global {
  interface BusTopics {
    'services-feature:getAllServices': [];
    /** Newest first. */
    'services-feature:publishAllServices': [services: ServiceOffering[]];
  }
}
