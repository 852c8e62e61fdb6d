"""The base classes for plugins, and the functions through which the editor loads and calls them.

A plugin is a Python file at the top of a package. The file "User/tidy.py" is the module "corvane_packages.User.tidy",
and reaches the other files of its package with "from . import name".

This module is read at every start, so it imports nothing that is slow.
"""

import os
import sys
from importlib.machinery import ModuleSpec, SourceFileLoader


# What plugins derive from.


class Command:
    """What the three kinds of commands share. A plugin writes `run`, which gets the arguments as keywords.

    It may also write the four questions below, with these arguments or with none. The methods that end in "_" are
    the editor's, whose `args` is a dict or None.
    """

    def name(self):
        """The name for keys and menus: "sort_lines" for the class SortLinesCommand."""
        return _name_for_class(type(self).__name__)

    def is_enabled(self):
        return True

    def is_visible(self):
        return True

    def is_checked(self):
        return False

    def description(self):
        """The caption in menus that give none. None stands for the name in words."""
        return None

    def run_(self, args):
        self.run(**_arguments_for(self.run, args))

    def is_enabled_(self, args):
        return _ask(self.is_enabled, args)

    def is_visible_(self, args):
        return _ask(self.is_visible, args)

    def is_checked_(self, args):
        return _ask(self.is_checked, args)

    def description_(self, args):
        return _ask(self.description, args)


class ApplicationCommand(Command):
    """A command with one object for the whole editor."""


class WindowCommand(Command):
    """A command with one object for each window."""

    def __init__(self, window):
        self.window = window


class TextCommand(Command):
    """A command with one object for each view. Its `run(self, edit, ...)` is one undo step."""

    def __init__(self, view):
        self.view = view

    def run_(self, args):
        view = self.view
        args = _arguments_for(self.run, args)
        edit = view.begin_edit(self.name(), args or None)
        try:
            self.run(edit, **args)
        finally:
            view.end_edit(edit)


class EventListener:
    """Hears the events for which it has a method of their name. There is one object of each subclass."""


_names = {}


def _name_for_class(class_name):
    if class_name not in _names:
        words = class_name.removesuffix("Command")
        letters = ("_" + c if _begins_word(words, i) else c for i, c in enumerate(words))
        _names[class_name] = "".join(letters).lower()
    return _names[class_name]


def _begins_word(text, i):
    """A run of capitals is one word, as in "CloseHTMLTag"."""
    if i == 0 or not text[i].isupper() or text[i - 1] == "_":
        return False
    return not text[i - 1].isupper() or text[i + 1 : i + 2].islower()


def _takes(method, name=None):
    """Whether the method takes that keyword; without a name, any argument."""
    code = getattr(method, "__code__", None)
    takes_all_keywords = 0x08
    if code is None or code.co_flags & takes_all_keywords:
        return True
    first = 1 if hasattr(method, "__self__") else 0
    parameters = code.co_varnames[first : code.co_argcount + code.co_kwonlyargcount]
    return name in parameters if name else bool(parameters)


def _arguments_for(method, args):
    """Any command may be given "platform", and "event" by a mouse binding, also one that does not ask for them."""
    if not args:
        return {}
    return {key: value for key, value in args.items() if key not in ("event", "platform") or _takes(method, key)}


def _ask(question, args):
    return question(**_arguments_for(question, args)) if _takes(question) else question()


def _guarded(function, *arguments):
    """Answers None for an error, which is printed. Not even sys.exit() keeps the other plugins from their turn."""
    try:
        return function(*arguments)
    except BaseException as error:
        sys.__excepthook__(type(error), error, error.__traceback__.tb_next)
        return None


# Loading.

_ROOT_MODULE = "corvane_packages"


class _Plugin:
    """What one file defines. Classes that it merely imports belong to the file that they come from."""

    def __init__(self, module):
        members = vars(module).values()
        defined = (member for member in members if isinstance(member, type) and member.__module__ == module.__name__)
        self.classes = list(dict.fromkeys(defined))
        self.listeners = _instantiate(self.classes, EventListener)


_plugins = {}  # by path, in the order of the paths, which is also that of events
_handlers = {}  # the methods for each event, gathered when it first occurs


def reload_plugin(path):
    """Runs the file. When that fails, what it defined before stays in force."""
    print("Reloading plugin", path)
    module = _guarded(_load_module, path)
    if module:
        plugin = _Plugin(module)
        _set_plugins({**_plugins, path: plugin})


def unload_plugin(path):
    if path in _plugins:
        print("Unloading plugin", path)
        _set_plugins({other: plugin for other, plugin in _plugins.items() if other != path})
        _publish(*_module_name(path), None)


def _set_plugins(plugins):
    """Replaces both tables, so that an event that is under way goes on with the plugins that it began with."""
    global _plugins, _handlers
    _plugins, _handlers = dict(sorted(plugins.items())), {}


def _load_module(path):
    package, leaf = _module_name(path)
    name = f"{package.__name__}.{leaf}"
    previous = sys.modules.get(name)
    if previous and path not in _plugins and getattr(previous, "__file__", None) == path:
        return previous  # a neighbour has imported it already
    if path in _plugins:
        _forget_folders(package)

    loader = SourceFileLoader(name, path)
    module = _new_module(ModuleSpec(name, loader, origin=path))
    module.__file__ = path
    _publish(package, leaf, module)
    try:
        exec(loader.get_code(name), vars(module))
    except BaseException:
        _publish(package, leaf, previous)
        _forget_folders(package)  # the fault may lie there
        raise
    return module


def _module_name(path):
    """The module of the file's package, and the file's name in it."""
    folder, file = os.path.split(path)
    _package(_ROOT_MODULE, os.path.dirname(folder))
    package = _package(f"{_ROOT_MODULE}.{os.path.basename(folder).replace('.', '_')}", folder)
    return package, os.path.splitext(file)[0].replace(".", "_")


def _package(name, folder):
    if name not in sys.modules:
        sys.modules[name] = _new_module(ModuleSpec(name, None, is_package=True))
        sys.modules[name].__path__ = []
    if folder not in sys.modules[name].__path__:
        sys.modules[name].__path__ = [*sys.modules[name].__path__, folder]
    return sys.modules[name]


def _forget_folders(package):
    """No change to the files in them is reported, so a plugin that is loaded again imports them anew."""
    prefix = package.__name__ + "."
    for name, module in list(sys.modules.items()):
        if name.startswith(prefix) and (hasattr(module, "__path__") or "." in name[len(prefix) :]):
            del sys.modules[name]


def _new_module(spec):
    module = type(sys)(spec.name)
    module.__spec__, module.__loader__, module.__package__ = spec, spec.loader, spec.parent
    return module


def _publish(package, leaf, module):
    """Makes the module the one that imports find; None takes it away."""
    for table, key in (sys.modules, f"{package.__name__}.{leaf}"), (vars(package), leaf):
        if module:
            table[key] = module
        else:
            table.pop(key, None)


def _find_egg(entry):
    """The editor puts the name of each egg on the module path, and its folder into sys.zippath."""
    if entry not in sys.zippath:
        raise ImportError("not an egg of a package")
    import zipimport

    return zipimport.zipimporter(os.path.join(sys.zippath[entry], entry))


sys.zippath = {}
sys.path_hooks.insert(0, _find_egg)


# Commands.


def create_application_commands():
    return _instantiate(_all_classes(), ApplicationCommand)


def create_window_commands(window):
    return _instantiate(_all_classes(), WindowCommand, window)


def create_text_commands(view):
    return _instantiate(_all_classes(), TextCommand, view)


def _all_classes():
    return [defined for plugin in _plugins.values() for defined in plugin.classes]


def _instantiate(classes, base, *arguments):
    objects = (_guarded(defined, *arguments) for defined in classes if issubclass(defined, base))
    return [made for made in objects if made is not None]


# Events and questions.


def _handlers_for(event):
    if event not in _handlers:
        listeners = (listener for plugin in _plugins.values() for listener in plugin.listeners)
        methods = (_guarded(getattr, listener, event, None) for listener in listeners)
        _handlers[event] = [method for method in methods if method is not None]
    return _handlers[event]


def _event(name):
    def announce(view):
        for handler in _handlers_for(name):
            _guarded(handler, view)

    return announce


on_new = _event("on_new")
on_clone = _event("on_clone")
on_load = _event("on_load")
on_close = _event("on_close")
on_pre_save = _event("on_pre_save")
on_post_save = _event("on_post_save")
on_modified = _event("on_modified")
on_selection_modified = _event("on_selection_modified")
on_activated = _event("on_activated")
on_deactivated = _event("on_deactivated")


def on_query_context(view, key, operator, operand, match_all):
    """The first listener that answers something other than None decides."""
    for handler in _handlers_for("on_query_context"):
        answer = _guarded(handler, view, key, operator, operand, match_all)
        if answer is not None:
            return answer
    return None


def on_query_completions(view, prefix, locations):
    """A listener answers None, a list of completions, or a tuple of that list and flags."""
    completions, flags = [], 0
    for handler in _handlers_for("on_query_completions"):
        offered, its_flags = _guarded(_completions_from, handler, view, prefix, list(locations)) or ([], 0)
        completions += offered
        flags |= its_flags
    return list(dict.fromkeys(completions)), flags


def _completions_from(handler, *arguments):
    """Checks the answer here, where a wrong one costs no other completion and no other plugin."""
    answer = handler(*arguments) or []
    offered, flags = answer if isinstance(answer, tuple) else (answer, 0)
    if not isinstance(flags, int):
        raise TypeError(f"{handler!r} answered the flags {flags!r}")
    if not 0 <= flags < 2**32:
        raise OverflowError(f"{handler!r} answered the flags {flags}")
    offered = list(offered)
    checked = [_checked_completion(texts) for texts in offered]
    if None in checked:
        wrong = offered[checked.index(None)]
        print(f"{handler!r} answered {wrong!r}, not (trigger, contents) or (trigger, display, contents)")
    return [completion for completion in checked if completion], flags


def _checked_completion(texts):
    """None for what the editor does not take."""
    if not isinstance(texts, (tuple, list)) or len(texts) not in (2, 3):
        return None
    try:
        return tuple(str.encode(text).decode() for text in texts)
    except (TypeError, UnicodeError):
        return None


def on_blocking_api_call():
    """The editor is about to show a plugin's dialog, or has run a slow command for it.

    Whoever times plugins can replace this function, to leave out the time that was not theirs.
    """
