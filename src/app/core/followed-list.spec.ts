import type { Query } from 'firebase/firestore';
import { FollowedList } from './followed-list';

interface Task {
  id: string;
  isArchived?: boolean;
}

/** The store: its tasks in their order, and who follows how many of them. */
const store = vi.hoisted(() => ({
  tasks: [] as { id: string }[],
  tell: () => {},
  fail: () => {},
  open: new Set<number>(),
}));

vi.mock('firebase/firestore', () => ({
  limit: (count: number) => count,
  query: (_list: unknown, count: number) => count,
  onSnapshot: (
    count: number,
    _options: unknown,
    hear: (found: object) => void,
    fail: () => void,
  ) => {
    const question = Math.random();
    store.open.add(question);
    store.fail = fail;
    store.tell = () => {
      const docs = store.tasks.slice(0, count).map((task) => ({ id: task.id, data: () => task }));
      hear({ docs, size: docs.length, metadata: { fromCache: false } });
    };
    queueMicrotask(store.tell);
    return () => store.open.delete(question);
  },
}));

const tasks = (...ids: string[]) => ids.map((id): Task => ({ id, isArchived: id.startsWith('-') }));
const listOfTwo = () =>
  new FollowedList<Task>(() => ({}) as Query, {
    pageSize: () => 2,
    failed: () => {},
    isShown: ({ isArchived }) => !isArchived,
  });
const shown = (list: FollowedList<Task>) =>
  list
    .value()
    ?.map(({ id }) => id)
    .join('');

it('reaches as far down as the person scrolled, past what is not shown, in one live query', async () => {
  store.tasks = tasks('a', '-b', '-c', 'd', 'e', 'f', 'g');
  const list = listOfTwo();
  await list.load();
  expect([shown(list), list.isWhole()]).toEqual(['ad', false]);
  await list.more();
  expect([shown(list), list.isWhole()]).toEqual(['adef', false]);

  list.stop();
  expect(store.open.size).toBe(0);
  store.tasks = tasks('new', 'a', 'd', 'e');
  await list.load();
  expect([shown(list), list.isWhole(), store.open.size]).toEqual(['newade', true, 1]);
  store.tasks = tasks('a');
  store.tell();
  expect(shown(list)).toBe('a');
});

it('says when it failed, and keeps nobody waiting who leaves', async () => {
  store.tasks = tasks('a');
  const list = listOfTwo();
  const left = list.load();
  list.stop();
  await left;
  await list.load();
  store.fail();
  expect([list.hasFailed(), shown(list)]).toEqual([true, 'a']);
  list.clear();
  expect(list.value()).toBeUndefined();
});
