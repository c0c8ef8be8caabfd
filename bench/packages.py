"""Files of packages for the benchmarks: fetched and unpacked, never installed."""
import subprocess
import tarfile
import tempfile
from fnmatch import fnmatch
from pathlib import Path


def fits(patterns):
    return lambda file: not patterns or any(fnmatch(file.name, pattern) for pattern in patterns)


def unpack(package, packages, place, *patterns):
    """Unpacks what fits the patterns, or all, of a Debian package into a folder, once; then the package itself comes to `packages`."""
    if list(packages.glob(package + "_*.deb")):
        return
    packages.mkdir(parents=True, exist_ok=True)
    place.mkdir(parents=True, exist_ok=True)
    with tempfile.TemporaryDirectory(dir=packages) as new:
        subprocess.run(["apt-get", "download", "-q", package], cwd=new, check=True)
        (deb,) = Path(new).glob("*.deb")
        with subprocess.Popen(["dpkg", "--fsys-tarfile", deb], stdout=subprocess.PIPE) as content:
            with tarfile.open(fileobj=content.stdout, mode="r|") as files:
                files.extractall(place, filter(fits(patterns), files))
            content.stdout.read()  # empty blocks; who ends before them breaks the pipe
        if content.returncode:
            raise OSError(f"{package} is damaged")
        deb.rename(packages / deb.name)


def unpack_npm(package, place, *patterns):
    """The same for a package of npm, which is not kept."""
    if place.exists():
        return
    place.parent.mkdir(parents=True, exist_ok=True)
    with tempfile.TemporaryDirectory(dir=place.parent) as new:
        subprocess.run(["npm", "pack", "--silent", package], cwd=new, check=True, stdout=subprocess.DEVNULL)
        (packed,) = Path(new).glob("*.tgz")
        with tarfile.open(packed) as files:
            files.extractall(Path(new, "unpacked"), filter(fits(patterns), files))
        Path(new, "unpacked").rename(place)
