import type { StoredImage } from '../core/image-upload';
import type {
  NewServiceRequest,
  ServiceOffering,
  ServiceRequest,
  ServicesFeatureSettings,
} from './service-request';

declare global {
  interface BusTopics {
    'services-feature:getAllServices': [];
    /** Newest first. */
    'services-feature:publishAllServices': [services: ServiceOffering[]];
    'services-feature:getAllServicesForHome': [];
    /** Those of the customer's region, newest first. */
    'services-feature:publishAllServicesForHome': [services: ServiceOffering[]];
    'services-feature:saveService': [
      service: Omit<ServiceOffering, 'id' | 'banner'>,
      /** The stored picture or a new one, whose address is a data URL; or none. */
      banner: StoredImage[],
      /** Empty for a new one. */
      id: string,
      /** As it was opened; only what was changed since is written. */
      opened?: ServiceOffering,
    ];
    'services-feature:saveServiceSuccess': [];
    'services-feature:deleteService': [id: string];
    'services-feature:deleteServiceSuccess': [];

    'services-feature:getServicesActiveStatus': [];
    /** Nothing when the store has never set it, which counts as off. */
    'services-feature:publishServicesActiveStatus': [settings?: ServicesFeatureSettings];
    'services-feature:changeServiceStatus': [isActive: boolean];
    'services-feature:statusChangeSuccess': [];

    /** The photos are data URLs. */
    'services-feature:submitResponse': [request: NewServiceRequest, photos: { url: string }[]];
    'services-feature:submitResponseSuccess': [];
    'services-feature:submitResponseFailure': [];
    'services-feature:getUserRequests': [];
    /** The signed-in customer's, newest first. */
    'services-feature:publishUserRequests': [requests: ServiceRequest[]];
    'services-feature:getAllRequests': [];
    /** Newest first. */
    'services-feature:publishAllRequests': [requests: ServiceRequest[]];
    'services-feature:completeRequest': [id: string, serviceName: string, userId: string];
    'services-feature:completeRequestSuccess': [];
  }
}
