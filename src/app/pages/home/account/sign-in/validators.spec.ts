import { environment } from '../../../../../environments/environment';
import { validateURL } from './validators';

it.each([
  ['https://tarvo.example.de', true],
  ['https://haus.software/konto', true],
  ['https://tarvo.de:8443/app?a=1&b=2/', true],
  ['https://tarvo.de/', true],
  ['https://10.0.0.0', true],
  ['https://000.1.1.1', true],
  ['https://0.1.1.1', false],
  ['https://tarvo.example.com', true],
  ['https://haus.xn--p1ai/', true],
  ['https://tarvo', false],
  ['https://tar vo.de', false],
  ['https://tarvo.de?a=1', false],
  ['https://tarvo.de/a b', false],
  ['HTTPS://tarvo.de', false],
  ['http://tarvo.de', false],
])('address %s: %s', (address, accepted) => {
  expect(validateURL(address)).toBe(accepted);
});

it('accepts the development servers of the settings as a whole only', () => {
  const [server] = environment.serverUrls;
  expect(validateURL(server)).toBe(true);
  expect(validateURL(`${server}/x`)).toBe(false);
});
