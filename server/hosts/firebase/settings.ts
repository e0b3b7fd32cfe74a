// What the owner decides for a store in the cloud. Deploying asks for what has no value yet.
import { defineBoolean, defineString, expr, projectID } from 'firebase-functions/params';

/** Where the functions run: best beside the documents and the files. The app is built with the same. */
export const region = defineString('REGION', { default: 'asia-south1' });
/** Google tells of new files only in the region, or the part of the world, where they lie. */
export const filesRegion = defineString('FILES_REGION', { default: region });
export const zone = defineString('TIME_ZONE', { default: 'Asia/Kolkata' });
export const shopAddress = defineString('SHOP_ADDRESS', {
  default: expr`https://${projectID}.web.app`,
});
/** The hash of the key by which the owner's machine gives orders. `npm run cloud` makes both. */
export const ownerKey = defineString('OWNER_KEY', { default: 'nobody' });
/** Whether only the store's own apps may call. First they are built with `APP_CHECK_KEY`, to say who they are. */
export const appCheck = defineBoolean('APP_CHECK', { default: false });
