import type { VariantTemplate, VariantType } from './variants.service';

declare global {
  interface BusTopics {
    'variants:getAllTemplates': [];
    'variants:publishAllTemplates': [templates: VariantTemplate[]];
    'variants:getVariantsTypeData': [];
    'variants:publishVariantsTypeData': [types: VariantType[]];
  }
}
