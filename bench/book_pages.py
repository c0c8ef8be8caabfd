#!/usr/bin/env python3
"""book_pages.py FOLDER PDF...: sets book spreads from the pages of documents, for bench_books.

Each spread has two pages side by side at 200 dpi: with a white gutter or a dark fold, with the gutter off the middle,
with one side empty, or slightly turned. The list `truth` has for each file the columns between which it may be cut; the
pages themselves are there too, and are not to be cut.
"""
import pathlib
import random
import subprocess
import sys

from PIL import Image, ImageChops, ImageFilter

from paper.usage import wants

KINDS = ("white", "fold", "off", "empty", "turned")


def drawn(pdf, folder, most):
    """Pages with text on them, in grey."""
    subprocess.run(["pdftoppm", "-gray", "-r", "200", "-f", "8", "-l", str(7 + most), pdf, folder / "page"], check=False)
    for file in sorted(folder.glob("page*.pgm")):
        page = Image.open(file).convert("L")
        file.unlink()
        box = ImageChops.invert(page).point(lambda v: 255 if v > 100 else 0).getbbox()
        if box and (box[2] - box[0]) * (box[3] - box[1]) > 0.3 * page.width * page.height and page.height > page.width:
            yield page, box


def spread(kind, left, right, chance):
    """The picture, and between which columns it may be cut."""
    (first, box), (second, other) = left, right
    if kind == "off":
        cut = box[0] * 2 // 3
        first, box = first.crop((cut, 0, first.width, first.height)), (box[0] - cut, box[1], box[2] - cut, box[3])
    width, height = first.width + second.width, max(first.height, second.height)
    page = Image.new("L", (width, height), 255)
    if kind != "empty":
        page.paste(first, (0, 0))
    page.paste(second, (first.width, 0))
    span = (0 if kind == "empty" else box[2], first.width + other[0])
    if kind == "fold":
        fold = Image.new("L", (width, height), 255)
        half = chance.randint(8, 25)
        fold.paste(20, (first.width - half, 0, first.width + half, height))
        page = ImageChops.multiply(page, fold.filter(ImageFilter.GaussianBlur(8)))
    if kind == "turned":
        page = page.rotate(chance.uniform(-0.4, 0.4), Image.BICUBIC, fillcolor=255)
        span = (span[0] + 8, span[1] - 8)
    return page, span


def main():
    wants(__doc__, 2)
    folder = pathlib.Path(sys.argv[1])
    folder.mkdir(parents=True, exist_ok=True)
    chance = random.Random(7)
    pages = [page for pdf in sys.argv[2:] for page in drawn(pdf, folder, 12)]
    chance.shuffle(pages)
    with open(folder / "truth", "w", encoding="ascii") as truth:
        for i in range(min(60, len(pages) // 2)):
            kind = KINDS[i % len(KINDS)]
            picture, span = spread(kind, pages[2 * i], pages[2 * i + 1], chance)
            name = f"{i:02}-{kind}.png"
            picture.save(folder / name, dpi=(200, 200))
            truth.write(f"{name} {span[0]} {span[1]}\n")
            pages[2 * i][0].save(folder / f"{i:02}-single.png", dpi=(200, 200))
            truth.write(f"{i:02}-single.png -1 -1\n")


main()
