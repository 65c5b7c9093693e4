import { EventsService } from './events.service';

it('reaches only the page that created the topic last', () => {
  const events = new EventsService();
  const heard: string[] = [];
  events.createEvent('qc:updateSto').subscribe(() => heard.push('first'));
  events.createEvent('qc:updateSto').subscribe(() => heard.push('second'));
  events.setEvent('qc:updateSto', 'update');
  expect(heard).toEqual(['second']);
});

it('lets a listener close its topic while it reacts, and later sends go nowhere', () => {
  const events = new EventsService();
  const heard: unknown[] = [];
  const channel = events.createEvent('rb:closeMenu');
  channel.subscribe(() => events.setEvent('rb:closeMenu', 'terminate'));
  channel.subscribe((data) => heard.push(data));
  events.setEvent('rb:closeMenu', 'update', 1);
  events.setEvent('rb:closeMenu', 'update', 2);
  events.createEvent('rb:closeMenu').subscribe((data) => heard.push(data));
  events.setEvent('rb:closeMenu', 'update', 3);
  expect(heard).toEqual([1, 3]);
});
