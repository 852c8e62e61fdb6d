"""Unpacks package archives into the user's packages folder.

Only the files that an archive holds, or held, are touched: caches and whatever the user has added stay.
"""

import os

EXTENSION = ".corvane-package"


class SetupError(Exception):
    """Some archives could not be installed. Its text names them."""


def upgrade(shipped, installed, pristine, packages, backup):
    """Installs the archives that differ from their copies in `pristine`, or whose folder has gone, and returns their
    number."""
    os.makedirs(os.path.join(packages, "User"), exist_ok=True)
    os.makedirs(pristine, exist_ok=True)
    while os.path.exists(backup):
        backup += "+"

    sources = _archives_in(shipped) | _archives_in(installed)
    copies = _archives_in(pristine)
    changed = sorted(
        name
        for name in sources | copies
        if _stamp(sources.get(name)) != _stamp(copies.get(name)) or not os.path.isdir(os.path.join(packages, name))
    )

    failures = []
    for name in changed:
        try:
            _install(sources.get(name), os.path.join(pristine, name + EXTENSION), name, packages, backup)
        except Exception as error:  # a damaged archive can raise nearly anything
            failures.append(f"{sources.get(name) or copies[name]}: {error}")
    if failures:
        raise SetupError("\n".join(failures))
    return len(changed)


def _archives_in(folder):
    """Paths by the name of the package."""
    names = os.listdir(folder) if os.path.isdir(folder) else []
    return {name[: -len(EXTENSION)]: os.path.join(folder, name) for name in names if name.endswith(EXTENSION)}


def _stamp(path):
    if path is None:
        return None
    status = os.stat(path)
    return status.st_size, status.st_mtime_ns


def _install(source, copy, name, packages, backup):
    """Without a source, takes the package out. The copy changes last, so an interrupted run is repeated."""
    import shutil

    if name != "User":
        _check_name(name)
        _replace_files(os.path.join(packages, name), _files_of_copy(copy), _files_of(source) if source else {},
                       os.path.join(backup, name))
    if source:
        os.makedirs(os.path.join(packages, name), exist_ok=True)  # an empty archive has one too
        shutil.copyfile(source, copy)
        status = os.stat(source)
        os.utime(copy, ns=(status.st_atime_ns, status.st_mtime_ns))
    else:
        os.remove(copy)


def _check_name(name):
    if any(part in ("", ".", "..") for part in name.split("/")):
        raise ValueError(f'"{name}" leads out of the package')


def _files_of(archive):
    """Contents by relative path. All is read before anything is written, so a damaged archive changes nothing."""
    import zipfile

    with zipfile.ZipFile(archive) as zipped:
        files = {entry.filename: zipped.read(entry) for entry in zipped.infolist() if not entry.is_dir()}
    for name in files:
        _check_name(name)
    return files


def _files_of_copy(copy):
    try:
        return _files_of(copy)
    except Exception:  # a copy that is missing or damaged names nothing to take out
        return {}


def _replace_files(folder, old_files, new_files, backup):
    """All that is new is on the disk before anything old makes way, so a full disk leaves the package as it was."""
    import shutil

    changed = {
        name: contents for name, contents in new_files.items() if not _holds(os.path.join(folder, name), contents)
    }
    prepared = backup + ".new"
    try:
        for name, contents in changed.items():
            path = os.path.join(prepared, name)
            os.makedirs(os.path.dirname(path), exist_ok=True)
            with open(path, "wb") as file:
                file.write(contents)
        # All of them first, since a file may leave its name to a folder. A folder that leaves its name to a file comes
        # before what is in it, and goes as a whole.
        for name in sorted(old_files.keys() - new_files.keys() | changed.keys()):
            _put_away(folder, name, backup)
        for name in changed:
            _move(os.path.join(prepared, name), os.path.join(folder, name))
    finally:
        shutil.rmtree(prepared, ignore_errors=True)
        _remove_if_empty(os.path.dirname(backup))


def _put_away(folder, name, backup):
    """Makes the name free, also where a file stands in the place of one of its folders."""
    parts = name.split("/")
    for length in range(1, len(parts) + 1):
        taken = "/".join(parts[:length])
        path = os.path.join(folder, taken)
        if os.path.lexists(path) and (length == len(parts) or not os.path.isdir(path)):
            return _move(path, os.path.join(backup, taken))


def _remove_if_empty(folder):
    try:
        os.removedirs(folder)
    except OSError:
        pass


def _holds(path, contents):
    if not os.path.isfile(path):
        return False
    with open(path, "rb") as file:
        return file.read() == contents


def _move(path, destination):
    import shutil

    os.makedirs(os.path.dirname(destination), exist_ok=True)
    shutil.move(path, destination)
