"""Unpacks package archives into the user's packages folder.

Only the files that an archive holds, or held, are touched: caches and whatever the user has added stay.
"""

import os

EXTENSION = ".corvane-package"


class SetupError(Exception):
    """Some archives could not be installed. Its text names them."""


def upgrade(shipped, installed, pristine, packages, backup):
    """Installs the archives that differ from their copies in `pristine`, and returns their number."""
    os.makedirs(os.path.join(packages, "User"), exist_ok=True)
    os.makedirs(pristine, exist_ok=True)
    while os.path.exists(backup):
        backup += "+"

    sources = _archives_in(shipped) | _archives_in(installed)
    copies = _archives_in(pristine)
    changed = sorted(name for name in sources | copies if _stamp(sources.get(name)) != _stamp(copies.get(name)))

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
    for name in old_files | new_files:
        path = os.path.join(folder, name)
        contents = new_files.get(name)
        if os.path.lexists(path):
            if contents is not None and _holds(path, contents):
                continue
            _move(path, os.path.join(backup, name))
        if contents is not None:
            os.makedirs(os.path.dirname(path), exist_ok=True)
            with open(path, "wb") as file:
                file.write(contents)


def _holds(path, contents):
    if not os.path.isfile(path):
        return False
    with open(path, "rb") as file:
        return file.read() == contents


def _move(path, destination):
    import shutil

    os.makedirs(os.path.dirname(destination), exist_ok=True)
    shutil.move(path, destination)
