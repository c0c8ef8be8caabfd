#!/usr/bin/env python3
"""light_pages.py PAGES [held] [PHOTO RESOLUTION TRUTH]...: how photographs in uneven light are read.

PAGES is a folder that layout_pages.py has written. Thirty of its pages that are read well as they are become photographs
with shading, shadows, blur and noise (bench_light), are made black and white in three ways and read; "held" takes the
ten that nothing is tuned on, otherwise the other twenty. Real photographs can follow. A row for each page: the share of
characters in order with mode Auto, with ImgCamera2BW and with Leptonica's tiled Sauvola.
"""
import html
import os
import pathlib
import re
import subprocess
import sys
import tempfile
from concurrent.futures import ThreadPoolExecutor

from paper.score import right_characters
from paper.usage import wants

PROJECT = pathlib.Path(__file__).resolve().parent.parent
BIN = PROJECT / "build/release/bin"
KINDS = ["auto", "camera", "sauvola"]
WANTED, READ_WELL = 30, 0.985


def text_of(page):
    lines = re.findall(r"<line .*?</line>", page, re.S)
    return "\n".join(" ".join(html.unescape(w) for w in re.findall(r"<word [^>]*>([^<]*)<", line)) for line in lines)


def read(image, truth, text):
    run = subprocess.run([BIN / "recognize", image, text], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    if run.returncode or not text.exists():
        return 0.0
    return right_characters(truth, text)


def candidates(pages):
    """One column of text: what is lost then is lost by the letters, not by the layout."""
    rows = (row.split() for row in (pages / "list.txt").read_text().splitlines())
    return [row[0] for row in rows if row[1] == "1"][::2]


def main():
    wants(__doc__, 1)
    pages, more = pathlib.Path(sys.argv[1]), sys.argv[2:]
    held = more[:1] == ["held"]
    more = more[1:] if held else more
    with tempfile.TemporaryDirectory(dir=os.environ.get("TMPDIR", "/tmp")) as name, \
            ThreadPoolExecutor(int(os.environ.get("JOBS", os.cpu_count()))) as pool:
        folder = pathlib.Path(name)

        def flat(page):
            truth = folder / f"{page}.truth"
            truth.write_text(text_of((pages / f"{page}.html").read_text()))
            subprocess.run([BIN / "bench_light", "0", pages / f"{page}.pbm", folder / page, "300"], check=True)
            return read(folder / f"{page}.auto.png", truth, folder / f"{page}.txt")

        names = candidates(pages)
        good = [page for page, score in zip(names, pool.map(flat, names)) if score >= READ_WELL][:WANTED]
        jobs = [(page, int(page) + 1, pages / f"{page}.pbm", folder / f"{page}.truth", [])
                for i, page in enumerate(good) if (i % 3 == 2) == held]
        for photo, resolution, truth in zip(more[::3], more[1::3], more[2::3]):
            jobs.append((pathlib.Path(photo).stem, 0, photo, truth, [resolution]))

        def scores(job):
            page, number, image, truth, resolution = job
            out = folder / page
            subprocess.run([BIN / "bench_light", str(number), image, out, *resolution], check=True)
            return [read(pathlib.Path(f"{out}.{kind}.png"), truth, folder / f"{page}.{kind}.txt") for kind in KINDS]

        rows = list(pool.map(scores, jobs))
    print("page".ljust(16) + "  ".join(kind.rjust(7) for kind in KINDS))
    for job, row in zip(jobs, rows):
        print(job[0].ljust(16) + "  ".join(f"{score:7.4f}" for score in row))
    print("mean".ljust(16) + "  ".join(f"{sum(column) / len(rows):7.4f}" for column in zip(*rows)))


main()
