// Plays interactive content with the published player scripts, which come with the package: `src/core/h5p/` puts it together.
import type { CoreH5PPlaySettings } from '../core/h5p/classes/play-settings';
import type { InterfaceStore } from './interfaces';

interface Statement {
    verb: { id: string };
    object: { id: string };
    context?: { contextActivities?: { parent?: unknown[] } };
    result?: object;
}

/** What a content can say of its answers and those of its parts, checked or not. */
interface Answers {
    statement?: Statement;
    children?: Answers[];
}

interface H5PWindow {
    H5PIntegration?: object;
    H5P?: {
        externalDispatcher: { on(event: 'xAPI', listener: (event: { data: { statement: Statement } }) => void): void };
        /** Those of the frame, the whole first. */
        instances?: { getXAPIData?(): Answers }[];
    };
    quenlarkContent?: InterfaceStore;
}

const { data, change } = (window.parent as H5PWindow).quenlarkContent!;
const settings = JSON.parse(data['settings']) as CoreH5PPlaySettings;
const base = new URL('.', location.href).href;
const player = `${base}player/`;
const id = 'content';

(window as H5PWindow).H5PIntegration = {
    baseUrl: location.origin,
    url: base.slice(0, -1),
    urlLibraries: `${base}libraries`,
    siteUrl: settings.siteUrl,
    saveFreq: false,
    postUserStatistics: false,
    hubIsEnabled: false,
    // Without it, as on phones of Apple, the scripts would only stretch the content over its own frame, and it would keep that height.
    fullscreenDisabled: !(
        document.fullscreenEnabled || (document as { webkitFullscreenEnabled?: boolean }).webkitFullscreenEnabled
    ),
    reportingIsEnabled: false,
    ajax: { setFinished: '', contentUserData: '' },
    l10n: { H5P: settings.texts },
    user: settings.user,
    core: { styles: [`${player}styles/h5p.css`], scripts: [`${player}frame.bundle.js`] },
    loadedJs: [],
    loadedCss: [],
    contents: {
        [`cid-${id}`]: {
            library: settings.library,
            jsonContent: settings.params,
            fullScreen: settings.isFullscreen ? '1' : '0',
            url: settings.trackingUrl,
            contentUrl: `${base}content`,
            // All libraries in one file each.
            styles: [`${base}all.css`],
            scripts: [`${base}all.js`],
            title: settings.title,
            metadata: settings.metadata,
            displayOptions: settings.displayOptions,
            contentUserData: [{ state: '{}' }],
        },
    },
};

void play();

async function play(): Promise<void> {
    document.documentElement.lang = settings.lang;
    // Contents bring no margins of their own.
    document.head.append(
        Object.assign(document.createElement('style'), { textContent: 'body { margin: 0; padding: 8px 16px }' }),
    );

    const frame = Object.assign(document.createElement('iframe'), {
        id: `h5p-iframe-${id}`,
        className: 'h5p-iframe',
        scrolling: 'no',
        allow: 'autoplay; fullscreen',
        title: settings.title,
    });
    frame.dataset['contentId'] = id;
    frame.style.cssText = 'display: block; width: 100%; height: 1px; border: 0';
    // This is what fills the screen on request.
    const wrapper = Object.assign(document.createElement('div'), { className: 'h5p-iframe-wrapper' });
    wrapper.append(frame);
    document.body.append(wrapper);

    document.head.append(Object.assign(document.createElement('link'), { rel: 'stylesheet', href: `${player}styles/h5p.css` }));
    await new Promise((resolve) =>
        document.head.append(
            Object.assign(document.createElement('script'), { src: `${player}frame.bundle.js`, onload: resolve }),
        ),
    );
    (window as H5PWindow).H5P!.externalDispatcher.on('xAPI', ({ data: { statement } }) => note(statement));

    const tellHeight = () => {
        // What fills the screen leaves nothing here, and the place for it has to be there when it comes back.
        if (!document.fullscreenElement) {
            window.parent.quenlarkPlayer?.setHeight(Math.ceil(document.body.getBoundingClientRect().height));
        }
    };
    new ResizeObserver(tellHeight).observe(document.body);
}

/** The latest answers to the parts of the content, since the whole was last reported. Not all contents name the whole that a part belongs to. */
const parts = new Map<string, Statement>();
/** Numbers that only grow, over all times that the content is played. */
let last = Math.max(...Object.keys(data).map((name) => Number(name) || 0), Number(data['last']) || 0);

const hasOwnId = ({ object }: Statement) => /[?&]subContentId=/.test(object.id);

/** What was reached counts once the whole is done; then the answers to its parts go along. */
function note(statement: Statement): void {
    if (!statement.result || !/\/(?:answered|completed)$/.test(statement.verb.id)) {
        return;
    }
    if (hasOwnId(statement)) {
        parts.set(statement.object.id, statement);
    } else if (settings.trackingUrl && !statement.context?.contextActivities?.parent?.length) {
        // A part under the name of the whole would count as another attempt. What it reached is in the result of the whole.
        last = Math.max(last + 1, Date.now());
        const answers = new Map(askContent().map((answer) => [answer.object.id, answer]));
        change(String(last), JSON.stringify([statement, ...new Map([...answers, ...parts, ...answers]).values()]));
        // Another try begins without them.
        parts.clear();
    }
}

/** The answers as they stand now. Some were never checked, and so never reported, but count all the same. */
function askContent(): Statement[] {
    const frame = document.querySelector('iframe')!.contentWindow as H5PWindow;
    const collect = ({ children = [] }: Answers): Statement[] =>
        children.flatMap((child) => [...(child.statement ? [child.statement] : []), ...collect(child)]);
    try {
        const answers = frame.H5P?.instances?.[0]?.getXAPIData?.();

        return answers ? collect(answers).filter((answer) => answer.result && hasOwnId(answer)) : [];
    } catch {
        // It is the work of others, and the result of the whole must not get lost with it.
        return [];
    }
}
