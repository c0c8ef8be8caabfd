#!/usr/bin/env python3
"""layout_pages.py [FOLDER]: pages set by others, drawn at 300 dpi, with the truth of their text beside them.

Takes the documents of a few Debian packages apart (nothing is installed), chooses pages of prose with one column and
with several, and writes for each NNN.pbm (the page), NNN.html (words, lines and blocks) and a line in list.txt:
name, columns, document, page. bench_layout_score reads the folder; /tmp/pages-layout is where it looks first.
"""
import os
import re
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from packages import unpack

PACKAGES = ["texlive-publishers-doc", "octave-doc", "gnuplot-doc", "graphviz-doc", "emacs-common"]
SEVERAL, SINGLE = 260, 160  # pages wanted with several columns and with one
PER_DOCUMENT = 5
FIRST_PAGES = 40            # of a document are looked at

folder = Path(sys.argv[1] if len(sys.argv) > 1 else "/tmp/pages-layout")


def documents():
    """The PDF files of all packages."""
    files = folder / "files"
    for package in PACKAGES:
        unpack(package, folder / "packages", files, "*.pdf", "*.pdf.gz")
    for packed in files.rglob("*.pdf.gz"):
        subprocess.run(["gunzip", "-f", packed], stderr=subprocess.DEVNULL)
    return sorted(f for f in files.rglob("*.pdf") if f.stat().st_size)


BOX = r'xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)"'
TAG = re.compile(r"<(block|line|word) " + BOX + r">([^<]*)")


def columns(page):
    """Number of text columns on a page; 0 when it has hardly any prose."""
    blocks, words = [], 0
    for tag, x0, y0, x1, y1, text in TAG.findall(page):
        if tag == "block":
            blocks.append([float(x0), float(y0), float(x1), float(y1), 0, 0])
        elif tag == "line":
            blocks[-1][4] += 1
        else:
            blocks[-1][5] += 1
            words += bool(re.search(r"[A-Za-z]{3}", text))
    prose = [b for b in blocks if b[4] >= 4 and b[5] >= 3 * b[4]]
    if words < 120 or not prose:
        return 0
    most = 1
    for b in prose:
        beside, edge = 0, -1e9
        middle = (b[1] + b[3]) / 2
        for x0, y0, x1, y1, _, _ in sorted(prose):
            if y0 <= middle <= y1 and x0 >= edge:
                beside, edge = beside + 1, x1
        most = max(most, beside)
    return most


def pages_of(document):
    """(columns, document, page number, its truth) for pages that can be used."""
    text = subprocess.run(["pdftotext", "-bbox-layout", "-l", str(FIRST_PAGES), document, "-"], capture_output=True,
                          timeout=120).stdout.decode("utf-8", "replace")
    found = []
    for number, page in enumerate(re.findall(r"<page .*?</page>", text, re.S), 1):
        width, height = map(float, re.match(r'<page width="([\d.]+)" height="([\d.]+)"', page).groups())
        count = columns(page) if 400 < width < 900 and 500 < height < 1100 else 0
        if count:
            found.append((count, document, number, page))
    return found


def choose(pages):
    """Evenly through each document, at most PER_DOCUMENT of each kind, until there are enough."""
    chosen = []
    for several, wanted in ((True, SEVERAL), (False, SINGLE)):
        kind = [[p for p in d if (p[0] > 1) == several] for d in pages]
        kind = [[d[i * len(d) // PER_DOCUMENT] for i in range(PER_DOCUMENT)] if len(d) > PER_DOCUMENT else d for d in kind]
        rounds = [d[i] for i in range(PER_DOCUMENT) for d in kind if i < len(d)]
        chosen += rounds[:wanted]
    return sorted(chosen, key=lambda p: (str(p[1]), p[2]))


def draw(numbered):
    number, (count, document, page, truth) = numbered
    name = f"{number:03}"
    subprocess.run(["pdftoppm", "-r", "300", "-mono", "-singlefile", "-f", str(page), document, folder / name], check=True,
                   stderr=subprocess.DEVNULL)
    (folder / (name + ".html")).write_text(truth)
    return f"{name} {count} {document.name} {page}\n"


def main():
    with ThreadPoolExecutor(os.cpu_count()) as pool:
        chosen = choose(list(pool.map(pages_of, documents())))
        lines = list(pool.map(draw, enumerate(chosen)))
    (folder / "list.txt").write_text("".join(lines))
    several = sum(p[0] > 1 for p in chosen)
    print(f"{len(chosen)} pages in {folder}, {several} with two or more columns")


main()
