import { Directive, inject, input, output } from '@angular/core';
import type { SelectCustomEvent } from '@ionic/core';
import { Busy } from '../core/dialogs/busy';
import type { StoredOrder } from './order';
import { OrderStatusService } from './order-status.service';

/** For the field that shows an order's delivery agent: assigns the agent who is chosen there, unless a colleague was faster. */
@Directive({
  selector: 'ion-select[appAgentOf]',
  host: {
    '(click)': "previousAgentId = appAgentOf().deliveryAgentId ?? ''",
    '(ionChange)': 'onChangeDeliveryAgent($event)',
  },
})
export class AgentAssigner {
  private readonly busy = inject(Busy);
  private readonly status = inject(OrderStatusService);

  readonly appAgentOf = input.required<StoredOrder>();
  /** Runs before the agent is assigned. If it returns false, the agent isn't assigned. */
  readonly beforeAssign = input(async () => true);
  readonly assigned = output();

  /** The order's agent when the list was opened. */
  protected previousAgentId?: string;

  protected async onChangeDeliveryAgent({ target, detail }: SelectCustomEvent): Promise<void> {
    const { id } = this.appAgentOf();
    const assign = () => this.status.assignDeliveryAgent(detail.value, id, this.previousAgentId);
    const isAssigned = (await this.beforeAssign()()) && (await this.busy.while(assign));
    if (isAssigned) this.assigned.emit();
    // Show the order's actual agent again, in case the new one wasn't saved.
    target.value = this.appAgentOf().deliveryAgentId;
  }
}
