import { chromium } from 'playwright-core';
import { serveApp } from './serve.ts';
const server = await serveApp({ port: 8312 });
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
const context = await browser.newContext();
for (const n of [1, 2]) {
const page = await context.newPage();
page.on('console', (m) => { if (!/CoreEv|Regist/.test(m.text())) console.log(n, m.type(), m.text().slice(0, 300)); });
page.on('pageerror', (m) => console.log('pageerror', m.stack));
await page.goto('http://localhost:8312/');
await page.waitForTimeout(2000);
console.log(n, await page.evaluate(() => document.body.innerHTML.slice(0, 600)));
}
await browser.close(); server.close(); server.closeAllConnections();
