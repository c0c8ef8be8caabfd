#!/usr/bin/env python3
"""paper_pages.py: magazine pages and everyday paper as a scanner gives them, and how well they are read.

    paper_pages.py make                   sets and scans them in /tmp/pages-paper; fetches 700 MB of Debian packages, once
    paper_pages.py vary [COUNT]           sets everyday pages anew, three times unless told otherwise, in other typefaces, sizes,
                                          gaps and resolutions: the sets varied/train and varied/held
    paper_pages.py read BIN [SET...]      reads them with BIN/recognize; "open" for BIN is the program of the open engine
        --copies          and fifteen copies of each page, as other scanners would have given them
        --only NAME,...   these pages
        --compare FILE    what changed since the run whose details are in FILE
    paper_pages.py languages BIN [SET...] reads everyday paper in 16 languages, each page in its own, with English, and with
                                          English and a third, beside the program of the open engine; needs all their models

A set is a folder of images, each with its text as printed, NAME.txt, beside it, and NAME.lang where it is not in English (the
language's name here and in the open engine, "german deu"): magazine/train, magazine/held, everyday/train, everyday/held,
designed/train, designed/held, languages/train, languages/held, or any other. Nothing is tuned on what is held back.
PAPER_PAGES names another place than /tmp/pages-paper. Needs the packages weasyprint, python3-numpy and poppler-utils; run it
with Debian's own python3.
"""
import argparse
import os
import sys
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path

from paper import languages, looks, markup, reading, scan, sheet, sources, variants

HERE = Path(__file__).resolve().parent / "paper"
PAGES = Path(os.environ.get("PAPER_PAGES", "/tmp/pages-paper"))
GROUPS = "magazine", "everyday", "designed"
SETS = [f"{group}/{part}" for group in GROUPS for part in ("train", "held")]


def make():
    sources.Sources(PAGES).fetch()
    jobs = [(group, page) for group in GROUPS for page in markup.pages(HERE / f"{group}.xml")]
    jobs += [("languages", page) for page in languages.pages()] + [("looks", page) for page in looks.pages()]
    with ProcessPoolExecutor(reading.PROCESSES) as pool:
        (PAGES / "list.tsv").write_text("".join(pool.map(make_page, jobs)))
    print(f"{len(jobs)} pages in {PAGES}")


def make_page(job):
    """The PDF of a page, its text and its scan; returns its line in the list."""
    group, page = job
    name = f"{group}/{'held' if page.get('held') else 'train'}/{page.get('name')}"
    target, given = PAGES / name, sources.Sources(PAGES)
    target.parent.mkdir(parents=True, exist_ok=True)
    if page.tag == "document":
        given.take_page(page.get("file"), page.get("page"), target)
    else:
        sheet.Sheet(page, given).write(target)
    save_scan(target, page.get("scan"))
    return f"{name}\t{page.get('kind')}\t{page.get('scan')}\n"


def vary(count):
    jobs = [(page, number) for file in ("everyday", "designed") for page in markup.pages(HERE / f"{file}.xml")
            if page.tag == "page" for number in range(1, count + 1)]
    with ProcessPoolExecutor(reading.PROCESSES) as pool:
        (PAGES / "varied.tsv").write_text("".join(pool.map(make_variant, jobs)))
    print(f"{len(jobs)} pages in {PAGES}/varied")


def make_variant(job):
    page, number = job
    name = f"varied/{'held' if page.get('held') else 'train'}/{page.get('name')}-{number}"
    target = PAGES / name
    target.parent.mkdir(parents=True, exist_ok=True)
    sheet, scanned = variants.varied(page, number, sources.Sources(PAGES))
    sheet.write(target)
    save_scan(target, scanned)
    return f"{name}\t{page.get('kind')}\t{scanned}\n"


def save_scan(target, how):
    dpi, *black = how.split(maxsplit=1)
    scan.save(scan.scanned(target.with_suffix(".pdf"), int(dpi), bool(black)), target.with_suffix(".png"), int(dpi))


def read(arguments):
    parser = argparse.ArgumentParser(prog="paper_pages.py read")
    parser.add_argument("bin")
    parser.add_argument("sets", nargs="*", default=SETS)
    parser.add_argument("--copies", action="store_true")
    parser.add_argument("--only")
    parser.add_argument("--compare", type=Path)
    given = parser.parse_args(arguments)
    if given.bin != "open" and not (Path(given.bin) / "recognize").exists():
        sys.exit(f"no program recognize in {given.bin}")
    if missing := [name for name in given.sets if not (PAGES / name).is_dir()]:
        sys.exit(f"no pages in {missing[0]}: run paper_pages.py make first")
    pages = reading.images(PAGES, given.sets, given.only)
    found = reading.measure(PAGES, given.bin, pages, given.copies)
    reading.report(PAGES, found)
    if given.compare:
        reading.compare(found, given.compare)


def in_languages(program, sets):
    """A line for each language: the characters that are right, here and there, with one language, two and three."""
    pages = reading.images(PAGES, sets or ["languages/train", "languages/held"], None)
    print("| language | alone | open | with English | open | and a third | open |\n|---|---|---|---|---|---|---|")
    for name, figures in languages.measure(PAGES, program, pages):
        print(f"| {name} | " + " | ".join(f"{figure:.4f}" for figure in figures) + " |", flush=True)


if __name__ == "__main__":
    if sys.argv[1:] == ["make"]:
        make()
    elif sys.argv[1:2] == ["vary"]:
        vary(int((sys.argv[2:] or ["3"])[0]))
    elif sys.argv[1:2] == ["read"]:
        read(sys.argv[2:])
    elif sys.argv[1:2] == ["languages"] and len(sys.argv) > 2:
        in_languages(sys.argv[2], sys.argv[3:])
    else:
        sys.exit(__doc__)
