"""The program with a race, on a virtual screen with a window manager."""
import contextlib, os, pathlib, shutil, subprocess, sys, tempfile, time
from Xlib import X, XK, display, error, protocol
from Xlib.ext import xtest

PATIENCE = 30  # seconds, for a busy machine
KEYS = {"Ctrl": "Control_L", "Shift": "Shift_L", "Alt": "Alt_L"}


def wait_for(condition, failure):
    end = time.monotonic() + PATIENCE
    while not condition():
        if time.monotonic() > end:
            sys.exit(failure() if callable(failure) else failure)
        time.sleep(0.005)


class Desk:
    """Windows are known by their numbers; `main` is the main window."""

    def __init__(self, at_end, velorin, feed):
        self.at_end = at_end
        self.folder = pathlib.Path(at_end.enter_context(tempfile.TemporaryDirectory()))
        os.environ.update(dict.fromkeys(("HOME", "TMPDIR", "XDG_RUNTIME_DIR"), str(self.folder)))
        os.environ["QT_QPA_PLATFORM"] = "xcb"
        self.screen = self.start("Xvfb", "-displayfd", "1", "-screen", "0", "1600x900x24")
        os.environ["DISPLAY"] = ":" + self.screen.stdout.readline().strip()
        self.manager = self.start("openbox", "--startup", "echo")
        self.manager.stdout.readline()
        self.x = display.Display()
        self.x.set_error_handler(lambda *_: None)  # a window may vanish at any time
        self.root = self.x.screen().root
        self.root.change_attributes(event_mask=X.StructureNotifyMask)
        self.own = self.root.create_window(0, 0, 1, 1, 0, 0, event_mask=X.PropertyChangeMask)

        (self.folder / "Maps").mkdir()  # without a map the program asks for one
        server = self.start(feed, "--map", self.folder / "Maps/map.csv", "--port", "0",
                            "--session", "race", "--head-start", "10")
        port = server.stdout.readline().split()[-1]
        (self.folder / "velorin.ini").write_text(
            f"[Primary]\nAddr=127.0.0.1\nPort={port}\n[ClientSocket]\nAddr=127.0.0.1\nPort=9\n"
            f"[TrackMap]\nPath={self.folder}/Maps/\n[Team]\nTeamCars=50\n")
        self.file = shutil.copy(velorin, self.folder)  # its data lies beside it
        self.run()
        # The window that tells the version goes when the cars come.
        wait_for(lambda: self.windows() == [self.main], "The main window isn't alone")

    def run(self):
        def connected():
            return [window for window in self.windows() if "Connected" in self.title(window)]
        self.program = self.start(self.file)
        wait_for(connected, "The main window doesn't show a race")
        self.main, = connected()

    def start(self, *command):
        process = subprocess.Popen(command, stdout=subprocess.PIPE, text=True)
        self.at_end.callback(process.wait)
        self.at_end.callback(process.kill)
        return process

    def property(self, window, name):
        with contextlib.suppress(error.BadWindow):
            found = self.x.create_resource_object("window", window).get_full_property(
                self.x.intern_atom(name), X.AnyPropertyType)
            return list(found.value) if found else []
        return []

    def windows(self):
        """From back to front."""
        return self.property(self.root.id, "_NET_CLIENT_LIST_STACKING")

    def title(self, window):
        return bytes(self.property(window, "_NET_WM_NAME")).decode()

    def place(self, window):
        """The corner of its frame, and the size of its inside; None once it has gone."""
        handle = self.x.create_resource_object("window", window)
        with contextlib.suppress(error.BadWindow, error.BadDrawable):
            corner, size = self.root.translate_coords(handle, 0, 0), handle.get_geometry()
            left, _, top, _ = self.property(window, "_NET_FRAME_EXTENTS") or (0, 0, 0, 0)
            return corner.x - left, corner.y - top, size.width, size.height
        return None

    def put(self, window, *place):
        def stands_there():  # a new window may still be on its way to its own place
            corner_and_size = 0xF01  # of the frame, and of the inside
            self.send(self.root.id, window, "_NET_MOVERESIZE_WINDOW", corner_and_size, *place)
            self.settle()
            return self.place(window) == place
        wait_for(stands_there,
                 lambda: f"{self.title(window)} stands at {self.place(window)}, not at {place}")

    def is_question(self, window):
        return self.x.intern_atom("_NET_WM_STATE_MODAL") in self.property(window, "_NET_WM_STATE")

    def type(self, *keys):
        self.press(*keys)
        self.settle()

    def press(self, *keys):
        for key in keys:
            codes = [self.x.keysym_to_keycode(XK.string_to_keysym(KEYS.get(name, name)))
                     for name in key.split("+")]
            for code in codes:
                xtest.fake_input(self.x, X.KeyPress, code)
            for code in reversed(codes):
                xtest.fake_input(self.x, X.KeyRelease, code)
        self.x.flush()

    def activate(self, window):
        def is_active():  # the window manager may decline while another window comes
            self.send(self.root.id, window, "_NET_ACTIVE_WINDOW", 2)
            self.settle()
            return self.property(self.root.id, "_NET_ACTIVE_WINDOW") == [window]
        wait_for(is_active, f"{self.title(window)} can't be activated")

    def shut(self, window):
        """As by its title bar."""
        self.send(window, window, "WM_PROTOCOLS", self.x.intern_atom("WM_DELETE_WINDOW"))
        self.settle()

    def send(self, receiver, window, message, *data):
        event = protocol.event.ClientMessage(window=window, client_type=self.x.intern_atom(message),
                                             data=(32, [*data, 0, 0, 0, 0, 0][:5]))
        to_manager = X.SubstructureRedirectMask if receiver == self.root.id else 0
        self.x.send_event(receiver, event, event_mask=to_manager)

    def settle(self):
        """Waits until program and window manager have worked off all that they were told."""
        ping = self.x.intern_atom("_NET_WM_PING")
        for _ in range(3):  # answers overtake keys, and the windows that these open
            self.send(self.main, self.main, "WM_PROTOCOLS", ping, 0, self.main)
            self.wait_for_event(X.ClientMessage, "The program doesn't answer")
            end = time.monotonic() + 3  # a crowded machine may never let all rest at once
            while not self.all_rest() and time.monotonic() < end:
                time.sleep(0.005)
        self.send(self.root.id, self.own.id, "_NET_REQUEST_FRAME_EXTENTS")
        self.wait_for_event(X.PropertyNotify, "The window manager doesn't answer")

    def all_rest(self):
        """Who sleeps may wait for another, and be answered while that one is looked at."""
        threads = [thread for process in (self.program, self.manager, self.screen)
                   for thread in pathlib.Path(f"/proc/{process.pid}/task").glob("*/stat")]
        with contextlib.suppress(FileNotFoundError, ProcessLookupError):  # one has just ended
            return all(") S " in thread.read_text() for thread in threads * 2)
        return False

    def wait_for_event(self, kind, failure):
        def came():
            if self.program.poll() is not None:
                sys.exit("The program has ended")
            return kind in [self.x.next_event().type for _ in range(self.x.pending_events())]
        wait_for(came, failure)

    def errors(self):
        logs = "".join(log.read_text("latin-1") for log in self.folder.glob("*DebugLog*"))
        return "\n".join(line for line in logs.splitlines() if "*** Error" in line)
