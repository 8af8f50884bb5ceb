// Where a site's sign-on ends when the app runs in a browser. Hands the answer to the tab that the app runs in; when there is
// none any more, the app opens here and takes it along.
const answer = location.hash.slice(1);
const channel = new BroadcastChannel('quenlark-launch');
let taken = false;

// The answer holds a token, so it stays neither in the address bar nor in the history.
history.replaceState(null, '', location.pathname);

channel.onmessage = ({ data }) => {
    if (data === 'taken') {
        taken = true;
        document.getElementById('done').hidden = false;
        window.close();
    }
};
channel.postMessage({ answer });

setTimeout(() => {
    if (!taken) {
        sessionStorage.setItem('quenlark-launch', answer);
        location.replace('../../');
    }
}, 1500);
