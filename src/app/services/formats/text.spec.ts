import { escapeText, formatted, formattedByServer, stringDivider, validateNumber } from './text';

it('lets bold text and line breaks of the app take effect, and nothing that was inserted', () => {
  const name = 'A&B <b>x</b><img src=x onerror=alert(1)>';
  const shown = document.createElement('div');
  shown.innerHTML = formatted(`Gesperrt:<br>- <b>${escapeText(name)}</b><br>`);
  expect(shown.querySelectorAll('br')).toHaveLength(2);
  expect(shown.querySelector('b')?.textContent).toBe(name);
  expect(shown.querySelector('img')).toBeNull();
});

it('shows a text that nobody escaped without running any of it', () => {
  const shown = document.createElement('div');
  shown.innerHTML = formatted('R&D <img src=x onerror=alert(1)> <b onclick="x()">y</b>');
  expect(shown.querySelector('img, b')).toBeNull();
  expect(shown.textContent).toBe('R&D <img src=x onerror=alert(1)> <b onclick="x()">y');
});

it.each([
  [
    '<h3 style="color:red">A</h3><ul><li>1<br>&lt;2</li></ul>',
    '<h3>A</h3><ul><li>1<br>&lt;2</li></ul>',
  ],
  ['<a href="https://x.example"><b onclick="x()">Halle</b></a>', '<b>Halle</b>'],
  ['<p>a<img src="https://x.example"><svg><image href="https://x.example"/></svg></p>', '<p>a</p>'],
  ['a<style>@import "x"</style><script>x()</script><form action="/x"><i>b</i></form>', 'a<i>b</i>'],
  [null, ''],
])('keeps the form of %o and nothing that acts', (html, shown) => {
  expect(formattedByServer(html)).toBe(shown);
});

it.each([
  ['12,5', 12.5],
  ['1.234,5', 1234.5],
  ['1.234.567,8', 1234567.8],
  ['1.234', 1.234],
  [' 7 m', 7],
  ['', 0],
  [null, 0],
  [3.5, 3.5],
  ['m', NaN],
])('reads %o as %o', (typed, value) => {
  expect(validateNumber(typed)).toBe(value);
});

it.each([
  ['Lüftungsanlage Halle', 'Lüftungsanlage Halle'],
  ['Lüftungsanlage Keller Nord', 'Lüftungsanlage###Keller Nord'],
  ['12345678901234567890 1234', '12345678901234567890###1234'],
  ['x'.repeat(45), `${'x'.repeat(20)}###${'x'.repeat(20)}`],
])('wraps %o', (name, lines) => {
  expect(stringDivider(name, 20, '###')).toBe(lines);
});
