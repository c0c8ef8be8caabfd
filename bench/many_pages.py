#!/usr/bin/env python3
"""many_pages.py IMAGE...: an archive's work, beside the program of the open engine with one thread to a page.

The same pages as single files, one after the other and eight at a time, and as one document. For each: the seconds that
pass, and those of the processor for a page. On a busy machine only the latter tell something.
"""
import os
import pathlib
import subprocess
import sys
import tempfile
import time
from concurrent.futures import ThreadPoolExecutor

AT_ONCE = 8
HOST = pathlib.Path(__file__).resolve().parent.parent / "build/release/bin/recognize"


def run(command):
    """Seconds of the processor."""
    process = subprocess.Popen(command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    _, status, usage = os.wait4(process.pid, 0)
    process.returncode = os.waitstatus_to_exitcode(status)
    if process.returncode:
        sys.exit(f"{' '.join(command)} ended with {process.returncode}")
    return usage.ru_utime + usage.ru_stime


def measure(commands, at_once):
    start = time.monotonic()
    with ThreadPoolExecutor(at_once) as pool:
        processor = sum(pool.map(run, commands))
    return time.monotonic() - start, processor


def main():
    images = sys.argv[1:]
    if not images:
        sys.exit(__doc__)
    os.environ["OMP_THREAD_LIMIT"] = "1"  # what the open program advises for many pages
    with tempfile.TemporaryDirectory() as folder:
        document = f"{folder}/all.tif"
        pages = [f"{folder}/page{i}.tif" for i in range(len(images))]
        for image, page in zip(images, pages):  # all at once would be too much for it
            subprocess.run(["convert", image, "-colorspace", "Gray", "-compress", "Zip", page], check=True)
        subprocess.run(["tiffcp", *pages, document], check=True)
        ours = [[str(HOST), image, f"{folder}/{i}.txt"] for i, image in enumerate(images)]
        theirs = [["tesseract", image, f"{folder}/{i}"] for i, image in enumerate(images)]
        peer = measure(theirs, AT_ONCE)
        print("| pages | seconds | processor seconds a page | open program, eight at a time | ratios |")
        print("|---|---|---|---|---|")
        for name, commands, at_once in (("one after the other", ours, 1), ("eight at a time", ours, AT_ONCE),
                                        ("one document", [[str(HOST), document, f"{folder}/all.txt"]], 1)):
            seconds, processor = measure(commands, at_once)
            print(f"| {name} | {seconds:.1f} | {processor / len(images):.2f} "
                  f"| {peer[0]:.1f}, {peer[1] / len(images):.2f} | {peer[0] / seconds:.1f}, {peer[1] / processor:.1f} |",
                  flush=True)


if __name__ == "__main__":
    main()
