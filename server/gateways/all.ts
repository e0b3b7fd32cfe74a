import { cashfree } from './cashfree.ts';
import { paypal } from './paypal.ts';
import { paytm } from './paytm.ts';
import type { GatewayDefinition } from './gateway-definition.ts';
import { razorpay } from './razorpay.ts';
import { stripe } from './stripe.ts';

/** All gateways, by their names in stored records. To add one, write a file like those beside this one, and add its name here. */
export const gatewayDefinitions = { razorpay, paytm, stripe, paypal, cashfree } satisfies Record<
  string,
  GatewayDefinition
>;

export type GatewayName = keyof typeof gatewayDefinitions;

export const gatewayNames = Object.keys(gatewayDefinitions) as GatewayName[];

export const isGateway = (mode: unknown): mode is GatewayName =>
  typeof mode === 'string' && Object.hasOwn(gatewayDefinitions, mode);
