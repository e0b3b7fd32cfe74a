import type { DocumentReference } from 'firebase/firestore';
import { isSame } from '../core/merge';
import { readNow } from '../core/write-now';
import type { NewBooking } from './booking';

type Wish = Pick<NewBooking, 'schedule'> & {
  user: { id: string; address?: { id?: string } | null };
  additionalInfo?: object | null;
};

/**
 * Whether an earlier try has arrived without the phone hearing of it. Then it stands, also where the customer has wished for
 * something else since.
 */
export async function arrivedAt(
  ref: DocumentReference,
  wish: Wish,
): Promise<'added' | 'earlier_stands' | undefined> {
  const found = (await readNow(ref)).data() as Wish | undefined;
  if (!found) return undefined;
  const asked = ({ schedule, user, additionalInfo }: Wish) => [
    schedule,
    user.address?.id,
    additionalInfo,
  ];
  return isSame(asked(found), asked(wish)) ? 'added' : 'earlier_stands';
}
