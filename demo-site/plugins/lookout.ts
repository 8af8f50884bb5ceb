// How authors change what their screens show: each line of the screen comes in another way.
import { type SitePlugin, template } from '../plugins.ts';

/**
 * The script of `init` and that of the screen work as a pair: the first listens for an event, the
 * second sends it, and the screen shows what both have noted.
 */
const lookout: SitePlugin = {
    component: 'local_lookout',
    addon: 'local_lookout',
    handlers: {
        lookout: {
            delegate: 'CoreMainMenuDelegate',
            method: 'mobile_lookout_view',
            init: 'mobile_lookout_init',
            displaydata: { title: 'pluginname', icon: 'telescope' },
            priority: 3,
        },
    },
    lang: { en: { pluginname: 'Lookout' } },
    methods: {
        // The parentheses make the last line an object; without them the brace would open a block,
        // and the script would yield the bare array. The template gets that very `log`, so a
        // `sail` pushed later still appears in `seenElsewhere`.
        mobile_lookout_init: () => ({
            javascript: `
var log = [];
this.CoreEventsProvider.on('lookout_seen', function(data) { log.push(data.what); });
({ seenElsewhere: log });`,
        }),
        // `note` returns a function, so it can be handed over as a callback; where a line runs by
        // itself, it needs the second pair of parentheses. Each listener or observer is set before
        // the thing it waits for is started, or that would be missed. The clock stops itself at 0
        // after three ticks, the three pauses take about 900 ms, and the event after 500 ms
        // reaches both this page and the log of `init`. An empty search finds all the ships, and
        // `e` finds Tern and Petrel. The form is valid once `crew` has a value.
        mobile_lookout_view: () => ({
            templates: template(`
<ul class="ion-padding"><li *ngFor="let way of seen">{{ way }}</li></ul>
<p class="elsewhere">{{ seenElsewhere.join(' ') }}</p>
<p class="countdown">{{ clock.left }}</p>
<ion-item><ion-input label="Ship" name="ship" [(ngModel)]="search.text"></ion-input></ion-item>
<ion-item *ngFor="let ship of find()">{{ ship }}</ion-item>
<form [formGroup]="form"><ion-item><ion-input label="Crew" formControlName="crew"></ion-input></ion-item></form>
<p class="crew">{{ form.value.crew }} {{ form.valid ? 'fine' : 'missing' }}</p>
<ion-button (click)="ask()">Ask</ion-button>`),
            javascript: `
var that = this;
var seen = this.seen = [];
var note = function(way) { return function() { seen.push(way); }; };
var clock = this.clock = { left: 3 };
var countdown = setInterval(function() { if (--clock.left === 0) { clearInterval(countdown); } }, 1000);
var ships = ['Tern', 'Gull', 'Petrel'];
this.search = { text: '' };
this.find = function() { return ships.filter(function(ship) { return ship.toLowerCase().includes(that.search.text); }); };
this.form = this.FormBuilder.group({ crew: ['', function(control) { return control.value ? null : { required: true }; }] });

this.CoreSitesProvider.getSite().then(function(site) { return site.getInfo(); }).then(note('services'));
fetch('manifest.webmanifest').then(function(answer) { return answer.text(); }).then(note('fetch'));
(async function() { await fetch('manifest.webmanifest'); note('await')(); })();
(async function() {
    var pause = function() { return new Promise(function(resolve) { setTimeout(resolve, 300); }); };
    await pause(); await pause(); await pause(); note('pauses')();
})();
var request = new XMLHttpRequest();
request.open('GET', 'manifest.webmanifest');
request.onload = note('request');
request.send();
var reader = new FileReader();
reader.onload = note('file');
reader.readAsText(new Blob(['x']));
window.addEventListener('message', function(event) { if (event.data === 'lookout') { note('message')(); } });
window.postMessage('lookout', '*');
var channel = new MessageChannel();
channel.port1.onmessage = note('channel');
channel.port2.postMessage(1);
var box = document.createElement('div');
new MutationObserver(note('mutation')).observe(box, { childList: true });
box.append('x');
new ResizeObserver(note('size')).observe(this.componentContainer);
new IntersectionObserver(note('sight')).observe(this.componentContainer);
this.CoreEventsProvider.on('lookout_seen', note('event'));
setTimeout(function() { that.CoreEventsProvider.trigger('lookout_seen', { what: 'sail' }); }, 500);
this.ask = function() {
    that.AlertController.create({ header: 'Lookout', buttons: [{ text: 'Aye', handler: function() { note('alert')(); } }] }).then(function(alert) {
        alert.onDidDismiss().then(note('dismissed'));
        return alert.present();
    });
};`,
        }),
    },
};

/**
 * Must be a list even for one plug-in, since it is flattened into those of the other files.
 */
export const plugins = [lookout];
