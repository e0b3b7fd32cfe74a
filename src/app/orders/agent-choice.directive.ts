import { Directive, inject, input, output } from '@angular/core';
import type { SelectCustomEvent } from '@ionic/core';
import { Busy } from '../core/dialogs/busy';
import type { StoredOrder } from './order';
import { OrderStatusService } from './order-status.service';

/** On the field that tells who brings an order: whom somebody chooses there is named, unless a colleague has been faster. */
@Directive({
  selector: 'ion-select[appAgentOf]',
  host: {
    class: 'stored-separately',
    '(click)': "instead = appAgentOf().deliveryAgentId ?? ''",
    '(ionChange)': 'onChangeDeliveryAgent($event)',
  },
})
export class AgentChoice {
  private readonly busy = inject(Busy);
  private readonly status = inject(OrderStatusService);

  readonly appAgentOf = input.required<StoredOrder>();
  /** Runs before the agent is assigned, who isn't if it returns false. */
  readonly prepare = input(async () => true);
  readonly assigned = output();

  /** Who had the order when the choice was opened. */
  protected instead?: string;

  protected async onChangeDeliveryAgent({ target, detail }: SelectCustomEvent): Promise<void> {
    const { id } = this.appAgentOf();
    const assign = () => this.status.assignDeliveryAgent(detail.value, id, this.instead);
    const isAssigned = (await this.prepare()()) && (await this.busy.while(assign));
    if (isAssigned) this.assigned.emit();
    // Tells who has the order, also when the change wasn't written.
    target.value = this.appAgentOf().deliveryAgentId;
  }
}
