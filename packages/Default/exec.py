"""The command behind builds: it runs a program, and shows what that prints in the panel "output.exec"."""

import os

import corvane_plugin

# The last build of each window, by the window's id. A command object would not do: it is replaced whenever any plugin
# is saved.
_builds = {}


class ExecCommand(corvane_plugin.WindowCommand):
    """Takes the keys of a build system; with "kill" it stops what is running.

    "cmd" is a list of the program and its arguments, which no shell reads, or a string, which is a line for /bin/sh.
    "env" adds to the environment. "result_file_regex" and "result_line_regex" tell where the errors are.
    """

    def run(self, cmd=None, working_dir="", env=None, kill=False, **keys):
        previous = _builds.get(self.window.id())
        if kill:
            if previous:
                previous.stop()
            return

        # Threads and processes take long to import, and most sessions never build.
        from .exec_support.build import Build

        folder = os.path.normpath(os.path.join(self.default_folder(), os.path.expanduser(working_dir or "")))
        view = self.open_panel(folder, keys)
        _builds[self.window.id()] = Build(self.window, view, cmd, folder, env or {}, replaces=previous)

    def is_enabled(self, kill=False, **keys):
        build = _builds.get(self.window.id())
        return not kill or (build is not None and build.is_running())

    def default_folder(self):
        view = self.window.active_view()
        if view is not None and view.file_name():
            return os.path.dirname(view.file_name())
        return next(iter(self.window.folders()), os.path.expanduser("~"))

    def open_panel(self, folder, keys):
        view = self.window.get_output_panel("exec")
        settings = view.settings()
        settings.set("syntax", "Packages/Text/Build Output.tmLanguage")
        settings.set("translate_tabs_to_spaces", False)
        settings.set("result_base_dir", folder)
        for key in "result_line_regex", "result_file_regex":
            settings.set(key, keys.get(key, ""))
        self.window.run_command("show_panel", {"panel": "output.exec"})
        return view
