"""Files of Debian packages for the benchmarks: fetched and unpacked, never installed."""
import subprocess
import tarfile
import tempfile
from fnmatch import fnmatch
from pathlib import Path


def unpack(package, packages, place, *patterns):
    """Unpacks what fits the patterns, or all, into a folder, once; then the package itself comes to `packages`."""
    if list(packages.glob(package + "_*.deb")):
        return
    packages.mkdir(parents=True, exist_ok=True)
    place.mkdir(parents=True, exist_ok=True)
    with tempfile.TemporaryDirectory(dir=packages) as new:
        subprocess.run(["apt-get", "download", "-q", package], cwd=new, check=True)
        (deb,) = Path(new).glob("*.deb")
        with subprocess.Popen(["dpkg", "--fsys-tarfile", deb], stdout=subprocess.PIPE) as content:
            with tarfile.open(fileobj=content.stdout, mode="r|") as files:
                files.extractall(place, (file for file in files if not patterns or any(fnmatch(file.name, p) for p in patterns)))
            content.stdout.read()  # empty blocks; who ends before them breaks the pipe
        if content.returncode:
            raise OSError(f"{package} is damaged")
        deb.rename(packages / deb.name)
