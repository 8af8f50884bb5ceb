// A package with what authoring programs put into theirs.

/** Ways to look for an interface. Each gets the name of one that is there, and of one that no player has. */
const searches = `{
    'up to the window that is its own parent'(name) {
        let at = window;
        for (let steps = 0; !at[name] && at.parent && at.parent !== at && steps < 500; steps++) at = at.parent;
        return at[name];
    },
    'as long as there is a document'(name) {
        let at = window;
        try {
            while (at.document && !at[name]) at = at.parent;
            return at[name];
        } catch {}
    },
    'by calling itself, and noting each window'(name, at = window, seen = []) {
        seen.push(at.name + at.location.href);
        return at[name] || at.parent === at ? at[name] : this['by calling itself, and noting each window'](name, at.parent, seen);
    },
    'up to the top, in at most 100 steps'(name) {
        let at = window;
        for (let steps = 0; !at[name] && at !== top && steps < 100; steps++) at = at.parent;
        return at[name];
    },
    'at the end of the way, which it uses'(name) {
        let at = window;
        while (at.parent !== at) at = at.parent;
        at.addEventListener('resize', () => {});
        return at.innerHeight && at[name];
    },
    'around its frame'(name) {
        return frameElement.ownerDocument.defaultView[name];
    },
    'two windows up'(name) {
        return parent.parent[name];
    },
}`;

/**
 * The package's files by name. A way of searching fails if it throws, does not find API, or finds
 * something as API_1484_11; the page lists such ways, or says 'none'. The doubled backslash before
 * /script leaves one in the page, which keeps the HTML parser from ending the lesson's own script
 * there. The frame is written in pieces, with a tag split off from the head it belongs to. The
 * slide takes the window's width only from 0.7 of the screen height upwards: on a screen of 800, a
 * window 600 high sets it, and one 500 high leaves it alone.
 */
export const boughtPackage = {
    'lesson.html': `<!doctype html><meta name="viewport" content="width=device-width"><body style="margin: 0">
        <p id="searches"></p>
        <iframe class="h5p-iframe" src="about:blank" style="height: 60px"></iframe>
        <button onclick="navigator.clipboard.writeText('My notes').then(() => (this.textContent = 'Copied'))">Copy</button>
        <input aria-label="Notes">
        <div id="slide" style="background: teal">Slide</div>
        <script>
        const searches = ${searches};
        const failing = Object.keys(searches).filter((way) => {
            try {
                return !searches[way]('API') || searches[way]('API_1484_11');
            } catch {
                return true;
            }
        });
        document.getElementById('searches').textContent = 'Searches that fail: ' + (failing.join(', ') || 'none');

        addEventListener('DOMContentLoaded', () => {
            // As interactive content writes itself, though in pieces.
            const frame = document.querySelector('iframe');
            frame.contentDocument.open();
            frame.contentDocument.write('<!doctype html><html><head>', '<script src="content.js"><\\/script></head>');
            frame.contentDocument.write('<body></body></html>');
            frame.contentDocument.close();
        });

        const fit = () => {
            const isKeyboardOpen = innerHeight < screen.height * 0.7;
            if (!isKeyboardOpen) document.getElementById('slide').style.width = innerWidth + 'px';
        };
        addEventListener('resize', fit);
        fit();
        </script>`,
    'content.js': "addEventListener('load', () => document.body.append('Interactive content'));",
};
