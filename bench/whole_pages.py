#!/usr/bin/env python3
"""whole_pages.py [IMAGE or FOLDER...]: from an image file to a text, beside the program of the open engine.

Both programs read each page in turn, start-up included; the best of five rounds counts. The pages are those of
tests/Pages/set unless others are named; where a page's text as printed lies beside it, the characters that came out
right, in order, stand in the table too. Run it on a machine that does nothing else.
"""
import os
import pathlib
import subprocess
import sys
import tempfile
import time

from paper.score import right_characters

ROUNDS = 5
PROJECT = pathlib.Path(__file__).resolve().parent.parent
PAGES = PROJECT / "tests/Pages/set"


def run(command):
    """Seconds and MiB at most."""
    start = time.monotonic()
    process = subprocess.Popen(command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    _, status, usage = os.wait4(process.pid, 0)
    process.returncode = os.waitstatus_to_exitcode(status)
    if process.returncode:
        sys.exit(f"{' '.join(command)} ended with {process.returncode}")
    return time.monotonic() - start, usage.ru_maxrss / 1024


def share_of_characters(image, text):
    truth = image.with_suffix(".txt")
    return f"{right_characters(truth, text):.3f}" if truth.exists() else "    "


def main():
    images = []
    for path in [pathlib.Path(name) for name in sys.argv[1:]] or [PAGES]:
        images += sorted(page for page in path.iterdir() if page.suffix in (".tif", ".png", ".jpg")) if path.is_dir() else [path]
    with tempfile.TemporaryDirectory() as folder:
        ours, theirs = f"{folder}/ours.txt", f"{folder}/theirs"
        print("| page | characters | seconds | peak MiB | open program: characters | seconds | ratio |")
        print("|---|---|---|---|---|---|---|")
        for image in images:
            host = [str(PROJECT / "build/release/bin/recognize"), str(image), ours]
            peer = ["tesseract", str(image), theirs]
            rounds = [(run(host), run(peer)) for _ in range(ROUNDS)]
            (seconds, memory), (peer_seconds, _) = (min(column) for column in zip(*rounds))
            print(f"| {image.name} | {share_of_characters(image, ours)} | {seconds:.2f} | {memory:.0f} "
                  f"| {share_of_characters(image, theirs + '.txt')} | {peer_seconds:.2f} | {peer_seconds / seconds:.1f} |")


if __name__ == "__main__":
    main()
