import { spawn } from 'node:child_process';

/** `npm run dev`: the app with live reload, which passes the account's calls on to the trial server. */
const programs = [
  // the app comes from the other one
  ['--watch', 'server/main.ts', '--port', '4201', '--app', ''],
  ['node_modules/@angular/cli/bin/ng.js', 'serve', '--proxy-config', 'scripts/dev-proxy.json'],
].map((args) => spawn(process.execPath, args, { stdio: 'inherit' }));

for (const program of programs)
  program.once('exit', (code) => {
    for (const other of programs) other.kill();
    process.exitCode ??= code ?? 0;
  });
