"""Files of Debian packages for the benchmarks: fetched and unpacked, never installed."""
import subprocess


def unpack(package, packages, place, *patterns):
    """Unpacks what fits the patterns, or all, into a folder, once; the package itself stays in `packages`."""
    if list(packages.glob(package + "_*.deb")):
        return
    packages.mkdir(parents=True, exist_ok=True)
    place.mkdir(parents=True, exist_ok=True)
    subprocess.run(["apt-get", "download", "-q", package], cwd=packages, check=True)
    (deb,) = packages.glob(package + "_*.deb")
    content = subprocess.Popen(["dpkg", "--fsys-tarfile", deb], stdout=subprocess.PIPE)
    subprocess.run(["tar", "-x", "-C", place, *(["--wildcards", *patterns] if patterns else [])], stdin=content.stdout,
                   stderr=subprocess.DEVNULL)
