import { AsyncValue } from './async-value';

it('shows a first part until all data has loaded, but never in place of complete data', async () => {
  let begin = (_part: string) => {};
  let end = begin;
  const answer = new AsyncValue<string>((show) => {
    begin = show;
    return new Promise((resolve) => (end = resolve));
  });
  const shown = () => [answer.value(), answer.isPartial()];

  const first = answer.load();
  begin('one');
  expect(shown()).toEqual(['one', true]);
  end('one, two');
  await first;
  expect(shown()).toEqual(['one, two', false]);

  const again = answer.load();
  begin('three');
  expect(shown()).toEqual(['one, two', false]);
  end('three, four');
  await again;
  expect(shown()).toEqual(['three, four', false]);
});
