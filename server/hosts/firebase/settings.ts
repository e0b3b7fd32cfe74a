// What the owner decides for a store in the cloud. Deploying asks for what has no value yet.
import {
  defineBoolean,
  defineSecret,
  defineString,
  expr,
  projectID,
} from 'firebase-functions/params';

/** Where the functions run: best beside the documents and the files. */
export const region = defineString('REGION', { default: 'asia-south1' });
export const zone = defineString('TIME_ZONE', { default: 'Asia/Kolkata' });
export const shopAddress = defineString('SHOP_ADDRESS', {
  default: expr`https://${projectID}.web.app`,
});
/** Whether only the store's own apps may call. They have to name themselves first: `appCheckKey` in their settings. */
export const appCheck = defineBoolean('APP_CHECK', { default: false });

export const mapsKey = defineSecret('MAPS_KEY');
export const searchKey = defineSecret('SEARCH_KEY');
export const secrets = [mapsKey, searchKey];
