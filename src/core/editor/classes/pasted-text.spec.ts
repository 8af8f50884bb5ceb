import { cleanPasted, textToHtml } from './pasted-text';

const item = (level: number, marker: string, text: string) => `
    <p class=MsoListParagraphCxSpMiddle style='margin-left:${36 * level}.0pt;text-indent:-18.0pt;mso-list:l0 level${level} lfo1'>
    <![if !supportLists]><span lang=EN-GB style='font-family:Symbol'><span style='mso-list:Ignore'>${marker}<span
    style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp;</span></span></span><![endif]><span lang=EN-GB>${text}<o:p></o:p></span></p>`;

const samples: Record<string, [string, string]> = {
    'a word processor': [
        `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><meta name=Generator content="x"><style><!-- p.MsoNormal
            {margin:0cm;} --></style></head><body lang=EN-GB><!--StartFragment-->
            <h1>Plants<o:p></o:p></h1>
            <p class=MsoNormal><span style='font-size:12.0pt'>Leaves are <b>gre</b><b><i>en</i></b>
            all year.<o:p></o:p></span></p>
            <p class=MsoNormal><o:p>&nbsp;</o:p></p>
            ${item(1, '·', 'Light')}${item(2, 'o', 'Red')}${item(1, '·', 'Water')}${item(1, '1.', 'First')}
            <h2>Roots</h2><p class=MsoNormal><img width=9 src="file:///C:/Temp/a.png"></p><!--EndFragment--></body></html>`,
        '<h3>Plants</h3><p>Leaves are <strong>gre<em>en</em></strong> all year.</p>' +
            '<ul><li>Light<ul><li>Red</li></ul></li><li>Water</li></ul><ol><li>First</li></ol><h4>Roots</h4>',
    ],
    'a free word processor': [
        `<p style="margin-bottom: 0cm; line-height: 100%"><font face="Liberation Serif, serif"><font size="3">Leaves are
            <b>green</b>.</font></font></p><ol><li><p style="margin-bottom: 0cm">One</p></li><li><p>Two</p></li></ol>`,
        '<p>Leaves are <strong>green</strong>.</p><ol><li>One</li><li>Two</li></ol>',
    ],
    'documents on the web': [
        `<meta charset='utf-8'><b style="font-weight:normal;" id="docs-guid-1"><p dir="ltr" style="line-height:1.38;"><span
            style="font-size:11pt;font-weight:700;font-style:italic;text-decoration:none;">Leaves</span><span
            style="font-weight:400;"> are green</span></p><br><ul><li dir="ltr" style="list-style-type:disc;"><p dir="ltr"><span>One</span></p></li>
            <ul><li><p>Two</p></li></ul></ul></b><br class="Apple-interchange-newline">`,
        '<p dir="ltr"><strong><em>Leaves</em></strong> are green</p><ul><li dir="ltr">One<ul><li>Two</li></ul></li></ul>',
    ],
    'a web page': [
        `<div class="hero"><nav aria-hidden="true">Menu</nav><div><h2 style="font-weight: 700"><a name="x"></a>Leaves</h2>Green
            <a href="https://a.example/x?a=1&amp;b=2" onclick="x()" style="text-decoration: underline">leaves</a><br>and
            <a href="javascript:alert(1)">roots</a><section><p>More <img src="https://a.example/a.png" alt="Leaf" onerror="alert(1)"></p></section>
            <script>alert(1)</script><button>Share</button></div><table><tbody><tr> <td colspan="2"><div>A</div></td></tr></tbody></table></div>`,
        '<h3>Leaves</h3><p>Green <a href="https://a.example/x?a=1&amp;b=2">leaves</a><br>and roots</p>' +
            '<p>More <img src="https://a.example/a.png" alt="Leaf"></p><table><tbody><tr><td colspan="2">A</td></tr></tbody></table>',
    ],
    Safari: [
        `<p>See<span class="Apple-converted-space">&nbsp;</span><a href="https://a.example/">this</a><span
            class="Apple-converted-space">&nbsp;</span>and <b>that</b>, 5&nbsp;km off.</p>`,
        'See <a href="https://a.example/">this</a> and <strong>that</strong>, 5&nbsp;km off.',
    ],
    'a program for writing code': [
        `<meta charset='utf-8'><div style="color: #000;font-family: Consolas, 'Courier New', monospace;white-space: pre;"><div><span
            style="color: #00f;">if</span><span> leaf:</span></div><div><span>    </span><span>green()</span></div><br><div>stop()</div></div>`,
        '<pre>if leaf:\n    green()\n\nstop()</pre>',
    ],
    'a page with code': [
        '<pre><code><span>if leaf:</span>\n<code>    </code><span>green()</span></code></pre>',
        '<pre><code>if leaf:\n<code>    </code>green()</code></pre>',
    ],
    'the middle of a paragraph': ['<p class=MsoNormal><b>green</b> all year<o:p></o:p></p>', '<strong>green</strong> all year'],
    'the middle of a sentence': [
        '<meta charset="utf-8"><span style="color: rgb(0, 0, 0); font-weight: 400;">are </span><code>green</code>',
        'are <code>green</code>',
    ],
};

describe('Pasted text', () => {
    it.each(Object.entries(samples))('from %s comes out clean', (_name, [pasted, clean]) => {
        expect(cleanPasted(pasted)).toBe(clean);
        expect(cleanPasted(clean)).toBe(clean);
    });

    it('without any looks keeps its paragraphs and lines', () => {
        expect(textToHtml('a < b\r\n & c')).toBe('a &lt; b<br> &amp; c');
        expect(textToHtml('  if leaf:\n\tgreen()')).toBe('\u00A0\u00A0if leaf:<br>\u00A0\u00A0\u00A0\u00A0green()');
        expect(textToHtml('\none\ntwo\n\n\nthree\n')).toBe('<p>one<br>two</p><p>three</p>');
    });
});
