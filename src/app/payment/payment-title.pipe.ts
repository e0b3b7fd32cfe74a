import { Pipe, type PipeTransform, inject } from '@angular/core';
import { ConfigService } from '../core/config.service';
import { LabelService } from '../core/language/label.service';
import { showAmount } from '../core/language/money';
import type { PayableFields, PaymentAmounts } from './payment-amounts';

/** Returns the title of a payment screen, with the amount that is left to pay: "Pay ₹120.00". */
@Pipe({ name: 'paymentTitle', pure: false })
export class PaymentTitlePipe implements PipeTransform {
  private readonly environment = inject(ConfigService).environment;
  private readonly labels = inject(LabelService);

  transform(amounts: PaymentAmounts<PayableFields>): string {
    const amountDue = amounts.amountDue();
    return amountDue > 0
      ? this.labels.text('AUTO_CONFIRM_PAYMENT.pay_amount', {
          amount: showAmount(amountDue, this.environment.currencyCode),
        })
      : this.labels.text('AUTO_CONFIRM_PAYMENT.header_text');
  }
}
