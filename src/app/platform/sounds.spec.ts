import { Sounds } from './sounds';

it('plays a sound that an earlier page of the same app has loaded', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockReturnValue();
  await new Sounds().play('ton2');
  const sounds = new Sounds();
  await Promise.all([sounds.play('ton2'), sounds.play('ton2')]);
  expect(play).toHaveBeenCalledTimes(3);
  vi.restoreAllMocks();
});
