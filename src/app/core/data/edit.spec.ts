import type { DocumentReference } from 'firebase/firestore';
import { effectiveSettings } from '../../../../common/settings.ts';
import { DeletedMeanwhileError, RecordEdit } from './edit';
import { ChangedMeanwhileError } from './merge';

type Fields = Record<string, unknown>;

/** The only document in the database, and what happens to the next write. */
let stored: Fields | undefined;
let next: 'answered' | 'arrives, but its answer is lost' | 'is lost';

vi.mock('firebase/firestore', async (original) =>
  Object.assign({}, await original<object>(), {
    deleteField: () => undefined,
    runTransaction: async (_database: unknown, work: (write: object) => Promise<void>) => {
      let written = stored;
      await work({
        get: async () => ({ data: () => stored }),
        set: (_place: unknown, record: Fields) => (written = record),
        update: (_place: unknown, changes: Fields) => (written = { ...stored, ...changes }),
      });
      if (next !== 'is lost') stored = written;
      if (next !== 'answered') throw new Error('No network');
    },
  }),
);

const ref = { path: 'products/tea' } as DocumentReference;

beforeEach(() => {
  stored = undefined;
  next = 'answered';
});

it.each(['arrives, but its answer is lost', 'is lost'] as const)(
  'stores a new record only once, with the latest values, if the first attempt %s',
  async (outcome) => {
    const edit = new RecordEdit<Fields>();
    next = outcome;
    await expect(edit.save(ref, { name: 'Tea', price: 50 })).rejects.toThrow('No network');
    // The server adds a field of its own.
    if (stored) stored['number'] = 7;
    next = 'answered';
    await edit.save(ref, { name: 'Tea', price: 5 });
    expect(stored).toMatchObject({ name: 'Tea', price: 5 });
  },
);

it.each(['arrives, but its answer is lost', 'is lost'] as const)(
  'can undo a change if its write %s',
  async (outcome) => {
    stored = { isOpen: true, greeting: 'Hello' };
    const edit = new RecordEdit<Fields>({ ...stored });
    next = outcome;
    await edit.save(ref, { isOpen: false, greeting: 'Hello' }).catch(() => {});
    stored = { ...stored, greeting: 'Welcome' };
    next = 'answered';
    await edit.save(ref, { isOpen: true, greeting: 'Hello' });
    expect(stored).toEqual({ isOpen: true, greeting: 'Welcome' });
  },
);

it.each(['arrives, but its answer is lost', 'is lost'] as const)(
  'keeps what others change before and after a write that %s',
  async (outcome) => {
    const opened = { pincodes: ['110001'], stock: 10, updatedAt: 1 };
    const edit = new RecordEdit<Fields>({ ...opened }, { counterFields: ['stock'] });
    stored = { ...opened, pincodes: ['110001', '110002'], stock: 9 };
    const typed = { pincodes: ['110001', '110003'], stock: 15, updatedAt: 2 };
    next = outcome;
    for (const stock of [-1, -2]) {
      await expect(edit.save(ref, typed)).rejects.toThrow('No network');
      stored = { ...stored, stock: (stored['stock'] as number) + stock };
    }
    next = 'answered';
    await edit.save(ref, typed);
    expect(stored).toEqual({ pincodes: ['110001', '110003', '110002'], stock: 11, updatedAt: 2 });
  },
);

it('replaces the change of a colleague only if the user saves again', async () => {
  const edit = new RecordEdit<Fields>({ name: 'Tea', price: 1 });
  stored = { name: 'Black tea', price: 2 };
  const mine = { name: 'Green tea', price: 1 };
  await expect(edit.save(ref, mine)).rejects.toThrow(ChangedMeanwhileError);
  // Another colleague changes the record, too.
  stored = { name: 'White tea', price: 2 };
  await expect(edit.save(ref, mine)).rejects.toThrow(ChangedMeanwhileError);
  await edit.save(ref, mine);
  expect(stored).toEqual({ name: 'Green tea', price: 2 });
});

it('does not create a deleted record again', async () => {
  const edit = new RecordEdit<Fields>({ name: 'Tea' });
  await expect(edit.save(ref, { name: 'Coffee' })).rejects.toThrow(DeletedMeanwhileError);
  expect(stored).toBeUndefined();
});

it('calculates derived fields from the record as it will be stored', async () => {
  const edit = new RecordEdit<Fields>(
    { red: 1, blue: 1 },
    { deriveFields: ({ red, blue }) => ({ sum: red + blue }) },
  );
  stored = { red: 1, blue: 5 };
  await edit.save(ref, { red: 2, blue: 1 });
  expect(stored).toEqual({ red: 2, blue: 5, sum: 7 });
});

it('recognises settings that are stored in another form than the app reads them', async () => {
  stored = {
    minHrs: '2',
    defaultDeliveryAmt: '',
    deliveryPincodes: [{ pincode: 110001 }, { pincode: 110002 }],
  };
  const opened = effectiveSettings('features/delivery', stored);
  const rules = { keyFields: ['pincode'], mayBeNew: true };
  const edit = new RecordEdit<Fields>({ ...opened, defaultDeliveryAmt: 0 }, rules);
  await edit.save({ path: 'features/delivery' } as DocumentReference, {
    ...opened,
    minHrs: 3,
    defaultDeliveryAmt: 40,
    deliveryPincodes: opened.deliveryPincodes!.slice(1),
  });
  expect(stored).toMatchObject({ minHrs: 3, defaultDeliveryAmt: 40 });
  expect(stored['deliveryPincodes']).toMatchObject([{ pincode: '110002' }]);
});
