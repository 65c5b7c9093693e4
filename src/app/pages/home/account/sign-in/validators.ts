import { environment } from '../../../../../environments/environment';

const UP_TO_255 = '25[0-5]|2[0-4][0-9]|[01][0-9]{2}|[1-9][0-9]';
const IP_ADDRESS = `(?:${UP_TO_255}|[1-9])(?:\\.(?:${UP_TO_255}|[0-9])){3}`;
const HOST_NAME = '(?:[A-Za-z0-9-]+\\.)+[A-Za-z][A-Za-z0-9-]+';
const SERVER = new RegExp(
  '^https://' +
    '(?:[A-Za-z0-9.-]+(?::[A-Za-z0-9.&%$-]+)*@)*' +
    `(?:${IP_ADDRESS}|${HOST_NAME})` +
    '(?::[0-9]+)*' +
    "(?:/(?:$|[A-Za-z0-9.,?'\\\\+&%$#=~_-]+))*$",
);

/** A server's address: https, or one of the development servers of the settings. */
export function validateURL(textval: string): boolean {
  return environment.serverUrls.includes(textval) || SERVER.test(textval);
}
