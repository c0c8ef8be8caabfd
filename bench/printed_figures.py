#!/usr/bin/env python3
"""printed_figures.py PACKAGES: teaches the network of Modules/Reading/figures/figure_network.cpp the figures of hundreds of typefaces.

PACKAGES is a folder for the Debian packages with the typefaces, which are fetched once. Half of the pages are set in dots, as tills
print. They are drawn clear, pale, worn, burnt, soft, noisy, black and white; a fifth of the typefaces is kept for the test. A network
that reads fewer of these than the one that stands there does not replace it. Takes a quarter of an hour on eight cores. Needs python3-torch,
python3-scipy and python3-pil; numpy is much faster with libopenblas0.
"""
import sys
from pathlib import Path

import numpy
from PIL import Image, ImageDraw, ImageFont

import ink_networks
from ink_networks import FIGURES, LARGER

TARGET = Path(__file__).resolve().parent.parent / "Modules/Reading/figures/figure_network.inc"
LIKE_FIGURES = "oOQDIl|i"  # nobody can tell them from 0 and 1 by their looks alone
NO_FIGURE, PAGES, FORMS = 10, 1400, 48
WORDS = """TOTAL CASH CHANGE TAX INVOICE QTY ITEM PRICE AMOUNT RM RM RM EUR SUB BALANCE Total Cash Change Amount Rate Net Date Time Visa
No. Tel Fax PCS KG Discount Sales Bill Table Summary the and of with for page table milk bread paint board""".split()


def number(chance):
    """Amounts most of all, then dates, times, and numbers of all kinds."""
    n = lambda end: int(chance.integers(end))
    return [lambda: f"{n(10 ** (1 + n(3)))}.{n(100):02}"] * 8 + [
        lambda: f"{n(10)},{n(1000):03}.{n(100):02}", lambda: f"{n(100)},{n(100):02}", lambda: f"{n(29):02}/{n(13):02}/{1990 + n(40)}",
        lambda: f"{n(29):02}.{n(13):02}.{n(100):02}", lambda: f"{n(24):02}:{n(60):02}", lambda: str(n(10 ** (3 + n(10)))),
        lambda: f"{n(1000):03}-{n(10 ** 6):06}", lambda: f"{n(100)}%", lambda: str(n(1000))]


def text(chance, length):
    line = ""
    while True:
        word = str(chance.choice(number(chance))()) if chance.random() < .7 else str(chance.choice(WORDS))
        if chance.random() < .12:
            word = str(chance.choice(["RM", "$", "(", "#", "x", "-", "*"])) + word
        if len(line) + len(word) >= length:
            return line
        line += " " * int(chance.choice([1, 1, 1, 2, 4])) + word


def set_in_dots(chance, cells, height, stretch, sheet, text=text):
    rows = numpy.flatnonzero(cells["8"].any(1))
    down = height / (rows[-1] + 1 - rows[0])
    across = down * stretch
    cells = {**cells, " ": numpy.zeros_like(cells["8"])}
    if chance.random() < .15:  # a stroke through the zero
        inside = numpy.argwhere(cells["0"])
        (top, left), (bottom, right) = inside.min(0), inside.max(0)
        cells["0"] = cells["0"].copy()
        for y in range(top + 2, bottom - 1):
            cells["0"][y, left + 1 + round((right - left - 2) * (bottom - 2 - y) / max(1, bottom - top - 4))] = True
    high, wide = cells["8"].shape
    signs = []
    for y in numpy.arange(height, sheet.shape[0] - high * down - height, height * chance.uniform(1.5, 2.3)):
        line = text(chance, int((sheet.shape[1] - 2 * height) / (wide * across)))
        for i, sign in enumerate(line):
            dots = numpy.argwhere(cells.get(sign, cells[" "]))
            if len(dots):
                x = height + i * wide * across
                (top, left), (bottom, right) = dots.min(0), dots.max(0) + 1
                signs.append((sign, x + left * across, y + top * down, x + right * across, y + bottom * down))
                for row, column in dots:
                    sheet[int(y + row * down):int(y + (row + 1) * down), int(x + column * across):int(x + (column + 1) * across)] = 1
    return signs


def set_in_outlines(chance, path, size, height, stretch, sheet):
    font = ImageFont.truetype(str(path), max(8, round(100 * height / size)))
    picture = Image.new("L", (int(sheet.shape[1] / stretch), sheet.shape[0]))
    pen, signs = ImageDraw.Draw(picture), []
    apart = 0 if chance.random() < .8 else chance.uniform(-.04, .12) * height
    for y in numpy.arange(height, sheet.shape[0] - 3 * height, height * chance.uniform(1.6, 2.4)):
        x = height
        for sign in text(chance, int((picture.width - 2 * height) / (font.getlength("0") + apart))):
            if sign != " ":
                pen.text((x, y), sign, 255, font)
                left, top, right, bottom = font.getbbox(sign)
                signs.append((sign, (x + left) * stretch, y + top, (x + right) * stretch, y + bottom))
            x += font.getlength(sign) + apart
    sheet[:] = numpy.asarray(picture.resize(sheet.shape[::-1], Image.BILINEAR)) / 255
    return signs


def rule(chance, signs, height, sheet):
    """Lines below some rows, as in tables; answers for each sign where its line ends, or 0."""
    ends = {}
    for bottom in sorted({sign[4] for sign in signs if sign[0] in FIGURES}):
        if not any(abs(bottom - other) < height for other in ends):
            top = int(bottom + height * chance.uniform(.08, .4))
            ends[bottom] = int(top + max(1, height * chance.uniform(.04, .14))) if chance.random() < .6 else 0
            sheet[top:ends[bottom], int(height * chance.uniform(0, 9)):] = 1
    return numpy.array([next((end for bottom, end in ends.items() if abs(bottom - sign[4]) < height / 2), 0) for sign in signs])


def examples_of_page(job):
    """What the network sees of the signs of one page, and which figure each is."""
    seed, faces = job
    chance = numpy.random.default_rng(seed)
    height = LARGER * numpy.exp(chance.uniform(numpy.log(10), numpy.log(34)))
    stretch = chance.choice([1, chance.normal(1, .15), chance.normal(1.7, .15)], p=[.3, .58, .12])
    sheet = numpy.zeros((int(min(1000 * LARGER, 50 * height)) // LARGER * LARGER, 800 * LARGER), numpy.float32)
    path, face = faces[chance.integers(len(faces))]
    signs = (set_in_dots(chance, face, height, stretch, sheet) if isinstance(face, dict) else
             set_in_outlines(chance, path, face, height, stretch, sheet))
    signs = [sign for sign in signs if sign[0] not in LIKE_FIGURES]
    if len(signs) < 2:
        return None
    ruled = rule(chance, signs, height, sheet) / LARGER if chance.random() < .3 else numpy.zeros(len(signs))
    ink = ink_networks.printed(chance, sheet, height).reshape(-1, LARGER, sheet.shape[1] // LARGER, LARGER).mean((1, 3))
    page = ink_networks.scanned(chance, ink, height / LARGER)

    kinds = numpy.array([FIGURES.find(sign[0]) % (NO_FIGURE + 1) for sign in signs])
    boxes = numpy.array([sign[1:] for sign in signs]) / LARGER
    boxes += chance.normal(0, .035, boxes.shape) * (boxes[:, 3:] - boxes[:, 1:2])
    # What takes in only a part of a figure, or more than it, is none.
    lot, first = chance.random(len(kinds)), chance.random(len(kinds)) < .5
    wide, high = boxes[:, 2] - boxes[:, 0], boxes[:, 3] - boxes[:, 1]
    part, more = chance.uniform(.35, .6, len(kinds)), chance.uniform(.2, 1.1, len(kinds))
    isHalf, isPair, isBetween = (lot < .04) & (kinds != 1), lot > .96, (lot > .92) & (lot < .96)
    isHigh, hasRule = (lot > .88) & (lot < .92), (ruled > 0) & (lot > .4) & (lot < .7)
    boxes[isHalf & first, 2] -= (part * wide)[isHalf & first]
    boxes[isHalf & ~first, 0] += (part * wide)[isHalf & ~first]
    boxes[isPair, 2] += ((.4 + .6 * more) * wide)[isPair]
    boxes[isBetween] += (numpy.where(first, part, -part) * wide)[isBetween, None] * [1, 0, 1, 0]
    boxes[isHigh & first, 1] -= (more * high)[isHigh & first]
    boxes[isHigh & ~first, 3] += (more * high)[isHigh & ~first]
    boxes[hasRule, 3] = ruled[hasRule]
    kinds[isHalf | isPair | isBetween | isHigh | hasRule] = NO_FIGURE
    sound = (boxes[:, 2] - boxes[:, 0] > 1.5) & (boxes[:, 3] - boxes[:, 1] > 5)
    return ink_networks.looks(page, ink_networks.around(boxes[sound])), kinds[sound]


def main(folder):
    outlines, dots = ink_networks.typefaces(folder)
    print(len(outlines), "typefaces in outlines,", len(dots), "in dots", flush=True)

    def chosen(isTest):
        kinds = [[face for i, face in enumerate(kind) if (i % 5 == 0) == isTest] for kind in (outlines, dots)]
        return kinds[0] + kinds[1] * round(len(kinds[0]) / len(kinds[1]))

    ink_networks.teach(examples_of_page, chosen(False), chosen(True), PAGES, FORMS, NO_FIGURE + 1, TARGET)


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]).resolve())
