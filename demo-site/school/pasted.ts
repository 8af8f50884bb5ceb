/*
 * Holds one long page of HTML in many foreign styles, and the files it refers to. The page goes
 * from word processor text and coloured boxes through drawings, wide parts, borrowed class names
 * and placed pictures to frames, with headings between the later groups. It is joined into one
 * string when the module loads, so the helpers and drawings must be defined above it. The text and
 * its files are exported apart: whoever uses `pasted` has to attach `pastedFiles` to the same
 * text, or its pictures and the last frame find nothing.
 */
import type { Attachment } from './build.ts';
import { drawing, zonesOfTheShore } from './drawings.ts';
import { h, p } from './text.ts';

/** Black lines on nothing, as drawing programs save them. */
const knot = drawing(
    'knot.svg',
    300,
    120,
    '<path d="M10 60c60-90 120 90 180 0s90 0 100 0M10 80c60 60 120-120 180-20s90 20 100 20" fill="none" stroke="#000" stroke-width="3"/>' +
        '<text x="110" y="112" font-size="16">Reef knot</text>',
);

/** So wide that a phone shows it lower than a finger. */
const skyline = drawing('skyline.svg', 1200, 60, '<path d="M0 50l200-30 200 20 300-35 200 30 300-20v45H0z" fill="#4b8f99"/>');

/**
 * Shown by the second frame near the end of the page, which asks for it by name with a query after
 * it. It names no folder, so `attach` puts it at the root, where that address expects it.
 */
const exercise: Attachment = {
    name: 'exercise.html',
    mimetype: 'text/html',
    content: Buffer.from('<!doctype html><title>Exercise</title><p>Tie it yourself.</p>'),
};

export const pastedFiles = [knot, skyline, exercise, zonesOfTheShore];

/**
 * Wraps text in a paragraph and a span with inline styles. The extra style comes last because the
 * later of two equal declarations wins: `color: #c00000;` replaces the black before it, while
 * `background: white;` is merely added. The text goes in as HTML, which lets the first call nest a
 * highlighted span.
 */
const word = (text: string, style = '') =>
    `<p class="MsoNormal" style="margin: 0cm 0cm 8pt; line-height: 107%;"><span style="font-family: Calibri, sans-serif; color: black; ${style}">${text}</span></p>`;

/**
 * The same for a table cell, but here the extra style lands on the cell and not on the span. So
 * `background: #d9d9d9;` replaces the white for the two head cells, while the text inside stays
 * black in each cell.
 */
const cell = (text: string, style = '') =>
    `<td style="border: solid windowtext 1.0pt; background: white; padding: 0cm 5.4pt; ${style}"><span style="color: black">${text}</span></td>`;

/**
 * Fills the drawing of the sea with 2,500 separate paths, 50 to a row in 50 rows. Each is 12 wide,
 * so a row spans exactly the 600 of the view box and its waves join up. Rows lie 3 apart from 20
 * to 167, which leaves room for the caption at 176. Index 137, for example, is column 37 of row 2
 * and starts at 444 26.
 */
const waves = Array.from(
    { length: 2500 },
    (_, index) =>
        `<path d="M${(index % 50) * 12} ${20 + Math.floor(index / 50) * 3}q3-3 6 0t6 0" fill="none" stroke="#000" stroke-width="0.5"/>`,
).join('');

/** What teachers paste from word processors and other sites, where pages are white and wide. */
export const pasted = [
    '<h2 style="color: #2f5496">Knots for the harbour</h2>',
    word('Black text from a word processor, with <span style="background: yellow">highlighted words</span> in it.'),
    word('Bring your rope on Saturday.', 'background: white;'),
    word('Not without a life jacket!', 'color: #c00000;'),
    '<p style="color: windowtext">In the colour of the system, with <mark>a mark</mark> and <a href="https://example.org/">a link</a>.</p>',
    '<p><font color="#000080">Dark blue, as it was done long ago.</font></p>',
    '<p style="background-color: #1f3864; color: white; padding: 8px">White text on dark blue</p>',
    '<p style="background-color: #fff2cc; padding: 8px">A pale yellow box without a colour for its text, and <a href="https://example.org/">a link</a></p>',
    '<p style="background-color: #ffee00; padding: 8px">A strong one, with <a href="https://example.org/">a link</a> too</p>',
    '<div style="background: linear-gradient(#ffffff, #cfe8ff); padding: 8px">From white to sky blue</div>',
    `<table style="border-collapse: collapse"><tbody><tr>${cell('<b>Knot</b>', 'background: #d9d9d9;')}${cell('<b>For</b>', 'background: #d9d9d9;')}</tr>` +
        `<tr>${cell('Reef knot')}${cell('Two ropes of one kind')}</tr><tr>${cell('Bowline')}${cell('A loop that holds')}</tr></tbody></table>`,
    h('Drawings'),
    '<p><img src="@@PLUGINFILE@@/knot.svg" alt="A reef knot"></p>',
    `<svg viewBox="0 0 600 180" width="600" height="180"><title>The sea</title>${waves}<text x="10" y="176">The sea, with 2,500 waves</text></svg>`,
    h('Wide things'),
    '<div style="width: 800px; border: 1px solid #000000; padding: 8px">A box of 800 pixels, whose lines break where the screen ends, so that nobody has to push it to and fro while reading.</div>',
    '<div style="min-width: 700px; display: flex; justify-content: space-between; background: #e2efd9"><span>Left end</span><span>Right end</span></div>',
    '<div style="color: white"><p style="background-image: linear-gradient(#024, #046)">White on a picture</p></div>',
    '<p style="white-space: nowrap">One line that its author keeps from breaking, of which a phone shows only the beginning <b>and the end</b></p>',
    `<table><tbody><tr><td><img src="@@PLUGINFILE@@/${zonesOfTheShore.name}" alt="The zones of the shore"></td>` +
        '<td>Beside the picture stands a text that is long enough to take all the room there is, if nobody keeps it from that: from the lichens at the top to the kelp at the bottom, each zone has its own dwellers.</td></tr></tbody></table>',
    h('Parts that other pages have a style for'),
    '<div class="alert alert-info">Hand it in until Friday.</div><div class="alert alert-danger"><p>Nobody goes alone.</p></div>',
    '<table class="table"><tbody><tr><th>Day</th><th>Range</th><th>What the harbour master says</th></tr>' +
        String.raw`<tr><td>Monday</td><td>\(r = \frac{h - l}{2}\)</td><td>Bring boots, and look at the weather before you go.</td></tr></tbody></table>`,
    '<p class="text-center">Seats left: <span class="badge badge-success">4</span> <a class="btn btn-primary" href="https://example.org/seats">Take one</a> ' +
        '<a class="btn btn-secondary" href="https://example.org/boat">See the boat</a></p>',
    '<div class="row"><div class="col-md-6"><p>To port: the harbour wall.</p></div><div class="col-md-6"><p>To starboard: the open sea.</p></div></div>',
    `<p><img src="@@PLUGINFILE@@/${skyline.name}" alt="The coast from afar"></p>`,
    '<hr><details><summary>The solution</summary><p>Two ropes, one knot.</p></details>',
    h('Pictures as their authors placed them'),
    `<p><img src="@@PLUGINFILE@@/${zonesOfTheShore.name}" alt="The zones again" style="width: 800px; height: 400px"></p>`,
    '<p><img src="@@PLUGINFILE@@/knot.svg" alt="A small knot" height="30" style="display: block; margin: auto"></p>',
    '<p><img src="@@PLUGINFILE@@/knot.svg" alt="A knot at the side" align="right" width="90">The words run on beside the picture.</p>',
    '<p style="clear: both"><img src="@@PLUGINFILE@@/knot.svg" alt="A quarter" class="vorn_image_button_right" width="25%">Here too.</p>',
    '<p style="clear: both"><img src="@@PLUGINFILE@@/knot.svg" alt="Both ends" usemap="#ends" width="900"><map name="ends">' +
        '<area shape="rect" coords="0,0,450,360" href="https://example.org/left" alt="Left end of the rope">' +
        '<area shape="rect" coords="450,0,900,360" href="https://example.org/right" alt="Right end of the rope"></map></p>',
    '<div class="embed-responsive embed-responsive-16by9"><video controls title="A film in a box"></video></div>',
    h('Frames'),
    '<iframe title="Reading a tide table" src="/mod/page/view.php?id=1" width="300" height="80"></iframe>',
    '<iframe src="@@PLUGINFILE@@/exercise.html?time=1700000000"></iframe>',
    p('The end of the page.'),
].join('\n');
