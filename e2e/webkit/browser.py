#!/usr/bin/python3
"""A WebKit window of the size of a phone, steered over HTTP: browser.py PORT [FOLDER [WIDTH HEIGHT]]

FOLDER keeps what the browser stores; without it the window is private. FEATURES="FileSystem=1,..." switches abilities (README).
"""
import json, os, sys, threading
import gi
gi.require_version('WebKit2', '4.1'); gi.require_version('Gtk', '3.0')
from gi.repository import GLib, Gtk, WebKit2
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer

port, folder = int(sys.argv[1]), sys.argv[2] if len(sys.argv) > 2 else ''
width, height = (int(size) for size in sys.argv[3:5]) if len(sys.argv) > 4 else (390, 844)
data = WebKit2.WebsiteDataManager(base_data_directory=folder + '/data', base_cache_directory=folder + '/cache') if folder else WebKit2.WebsiteDataManager.new_ephemeral()
context = WebKit2.WebContext.new_with_website_data_manager(data)
settings = WebKit2.Settings()
settings.set_enable_write_console_messages_to_stdout(True)
settings.set_enable_media_stream(True); settings.set_enable_mock_capture_devices(True)
settings.set_media_playback_requires_user_gesture(True)
settings.set_user_agent('Mozilla/5.0 (iPhone; CPU iPhone OS 18_6 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/26.1 Mobile/15E148 Safari/604.1')
wanted = dict(feature.split('=') for feature in os.environ.get('FEATURES', '').split(',') if feature)
features = WebKit2.Settings.get_all_features()
for feature in (features.get(i) for i in range(features.get_length())):
    if feature.get_identifier() in wanted:
        settings.set_feature_enabled(feature, wanted[feature.get_identifier()] == '1')

views, events, files = [], [], []
at_start = os.environ.get('AT_START', '')

def answer_dialog(view, dialog):
    events.append('dialog ' + dialog.get_message())
    if dialog.get_dialog_type() == WebKit2.ScriptDialogType.CONFIRM:
        dialog.confirm_set_confirmed(True)
    return True

def open_window(related=None):
    view = WebKit2.WebView(related_view=related, settings=settings) if related else WebKit2.WebView(web_context=context, settings=settings)
    window = Gtk.Window()
    window.set_decorated(False); window.set_default_size(width, height); window.add(view); window.show_all(); window.move(0, 0)
    views.append(view)
    if at_start:
        view.get_user_content_manager().add_script(WebKit2.UserScript.new(at_start, WebKit2.UserContentInjectedFrames.ALL_FRAMES, WebKit2.UserScriptInjectionTime.START, None, None))
    view.connect('run-file-chooser', lambda _, request: (request.select_files(files) if files else request.cancel(), True)[1])
    view.connect('create', lambda view, action: (events.append('window ' + (action.get_request().get_uri() or '')), open_window(view))[1])
    view.connect('script-dialog', answer_dialog)
    view.connect('permission-request', lambda _, request: (events.append('asked ' + type(request).__name__), request.allow(), True)[2])
    view.connect('web-process-terminated', lambda _, reason: events.append(f'crashed {reason}'))
    return view

def run(order, done):
    view = views[order.get('window', -1)]
    match order['do']:
        case 'open': view.load_uri(order['url']); done(True)
        case 'reload': view.reload(); done(True)
        case 'window': open_window().load_uri(order['url']); done(len(views) - 1)
        case 'files': files[:] = order['files']; done(True)
        case 'close':
            while len(views) > 1: views.pop().get_toplevel().destroy()
            done(True)
        case 'events': done(events[:])
        case 'address': done(None if view.is_loading() else view.get_uri())
        case 'picture': view.get_snapshot(WebKit2.SnapshotRegion.VISIBLE, 0, None, lambda view, result: done(view.get_snapshot_finish(result).write_to_png(order['path'])))
        case 'script':
            def answer(view, result):
                try: done(json.loads(view.call_async_javascript_function_finish(result).to_string()))
                except Exception as error: done({'error': str(error)})
            view.call_async_javascript_function('return JSON.stringify(await (async () => {' + order['code'] + '})() ?? null)', -1, None, None, None, None, answer)

class Remote(BaseHTTPRequestHandler):
    def log_message(self, *_): pass
    def do_POST(self):
        order, ready, result = json.loads(self.rfile.read(int(self.headers['content-length']))), threading.Event(), []
        GLib.idle_add(lambda: run(order, lambda value: (result.append(value), ready.set())) and False)
        ready.wait(60)
        body = json.dumps(result[0] if result else {'error': 'no answer'}).encode()
        self.send_response(200); self.send_header('content-length', str(len(body))); self.end_headers(); self.wfile.write(body)

open_window()
threading.Thread(target=ThreadingHTTPServer(('127.0.0.1', port), Remote).serve_forever, daemon=True).start()
print('ready', flush=True)
Gtk.main()
