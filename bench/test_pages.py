#!/usr/bin/env python3
"""test_pages.py [NAME...]: sets and scans the pages of tests/Pages/set, all that bench/paper/set.txt names or these.

Their words and drawings are our own (paper/ours.py), and they are small: black and white, or of a few greys. Needs the fonts
that paper_pages.py make fetches, in PAPER_PAGES, and the packages weasyprint, python3-numpy and poppler-utils.
"""
import os
import sys
import tempfile
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path

from paper import looks, markup, ours, sheet, small_scans, variants

BENCH = Path(__file__).resolve().parent
SET = BENCH.parent / "tests/Pages/set"
FONTS = Path(os.environ.get("PAPER_PAGES", "/tmp/pages-paper")) / "fonts.conf"


def all_pages():
    files = "small", "everyday", "designed", "magazine"
    found = [page for file in files for page in markup.pages(BENCH / f"paper/{file}.xml") if page.tag == "page"]
    return {page.get("name"): page for page in [*found, *looks.pages()]}


def set_page(name, sources):
    """NAME-1 and so on are its variants, unless a page has that name."""
    pages = all_pages()
    if name in pages:
        return sheet.Sheet(ours.told_by_us(pages[name]), sources)
    name, _, number = name.rpartition("-")
    return variants.varied(ours.told_by_us(pages[name]), int(number), sources)[0]


def make(job):
    name, look = job
    with tempfile.TemporaryDirectory() as folder:
        made, sources = Path(folder) / name, ours.Sources(FONTS, Path(folder))
        set_page(name, sources).write(made)
        target = SET / (made.name if look == "black" else f"{made.name}-{look}")
        small_scans.save(small_scans.LOOKS[look](made.with_suffix(".pdf")), target)
        words = getattr(small_scans.LOOKS[look], "words", "")
        target.with_suffix(".txt").write_text(made.with_suffix(".txt").read_text() + words + "\n" * bool(words))


if __name__ == "__main__":
    wanted = sys.argv[1:]
    listed = [line.split() for line in (BENCH / "paper/set.txt").read_text().splitlines() if line and line[0] != "#"]
    SET.mkdir(exist_ok=True)
    with ProcessPoolExecutor(4) as pool:
        list(pool.map(make, [job for job in listed if not wanted or job[0] in wanted]))
