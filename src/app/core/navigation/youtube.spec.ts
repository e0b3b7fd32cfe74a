import { findYoutubeId } from './youtube';

it.each([
  ['aqz-KE-bpKQ', 'aqz-KE-bpKQ'],
  [' aqz-KE-bpKQ ', 'aqz-KE-bpKQ'],
  ['https://www.youtube.com/watch?v=aqz-KE-bpKQ&t=42s', 'aqz-KE-bpKQ'],
  ['https://m.youtube.com/watch?app=desktop&v=aqz-KE-bpKQ', 'aqz-KE-bpKQ'],
  ['https://youtu.be/aqz-KE-bpKQ?si=Xk2', 'aqz-KE-bpKQ'],
  ['youtube.com/shorts/aqz-KE-bpKQ', 'aqz-KE-bpKQ'],
  ['https://www.youtube.com/live/aqz-KE-bpKQ', 'aqz-KE-bpKQ'],
  ['<iframe src="https://www.youtube-nocookie.com/embed/aqz-KE-bpKQ"></iframe>', 'aqz-KE-bpKQ'],
  ['https://www.youtube.com/@cornershop', undefined],
  ['https://www.youtube.com/cornershop1', undefined],
  ['https://www.youtube.com/playlist?list=PLrAXtmErZgOeiKm4', undefined],
  ['https://example.com/aqz-KE-bpKQ', undefined],
  ['', undefined],
])('finds the ID of the video in "%s"', (text, id) => {
  expect(findYoutubeId(text)).toBe(id);
});
