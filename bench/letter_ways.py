#!/usr/bin/env python3
"""letter_ways.py [FONTS]: teaches the network of Engine/ImgProc/turning/letter_ways.cpp which way letters stand.

It sees letters of all fonts in the folder (/usr/share/fonts), of as many scripts as they have, as soft and bold as print that
shows through paper. The more scripts, the better: letters of a script that it never saw may look mirrored to it, as Georgian
ones did. Debian's fonts-noto-core has them all. Needs python3-fonttools, python3-numpy, python3-pil and python3-scipy.
"""
import random
import sys
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path

import numpy
from fontTools.ttLib import TTFont
from PIL import Image, ImageDraw, ImageFont
from scipy import ndimage

TARGET = Path(__file__).resolve().parent.parent / "Engine/ImgProc/turning/letter_ways.inc"
SIDE, HIDDEN = 8, 24  # cells of a shape, across and down; inner sums
PAGES, LINES, STEPS = 2400, 14, 16000

# As often as a letter is printed, roughly: e is on every line, and looks to the right.
LATIN = "etaoinshrdlucmfwypvbgkqjxz" + "etaoinshrdlu" * 2 + "etaoin" * 3 + "ETAOINSHRDLUCMFWYPVBGK0123456789"
CYRILLIC = "оеаинтсрвлкмдпуяыьгзбчйхжшюцщэфъ" + "оеаинтсрвлкмдпу" * 3 + "АБВГДЕЖЗИКЛМНОПРСТУФХЧШЭЮЯ"
GREEK = "αοιετσνηυρπκμλωςγδχθφβξζψ" + "αοιετσνηυρπκμλ" * 3 + "ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ"
OTHERS = [(0x5D0, 0x5EA), (0x628, 0x64A), (0x561, 0x586), (0x10D0, 0x10F0), (0xE01, 0xE2E), (0x915, 0x939), (0x995, 0x9A8),
          (0xA15, 0xA28), (0xA95, 0xAA8), (0xB95, 0xBB9), (0xC15, 0xC28), (0xC95, 0xCA8), (0xD15, 0xD28), (0xE81, 0xEAE),
          (0x1000, 0x1021), (0x1200, 0x12D5), (0x3042, 0x3093), (0x4E00, 0x5FFF), (0xAC00, 0xD7A0)]
SCRIPTS = [LATIN, CYRILLIC, GREEK] * 6 + ["".join(map(chr, range(first, last + 1))) for first, last in OTHERS]


def fonts_with_letters(folder):
    """Of each script, the fonts that have it, with the letters that they have."""
    found = [[] for _ in SCRIPTS]
    for path in sorted(p for p in folder.rglob("*") if p.suffix in (".ttf", ".otf", ".ttc")):
        try:
            known = TTFont(path, fontNumber=0, lazy=True).getBestCmap() or {}
        except Exception:  # not a font that can be drawn with
            continue
        for fonts, script in zip(found, SCRIPTS):
            letters = "".join(letter for letter in script if ord(letter) in known)
            if 2 * len(letters) > len(script):
                fonts.append((path, letters))
    return [fonts for fonts in found if fonts]


def shapes_of(job):
    """The letters of some lines as the engine sees them: soft, cut at some level, each within its box."""
    path, letters, seed = job
    chance = numpy.random.default_rng(seed)
    dpi = int(chance.choice([150, 200, 300, 300]))
    size = int(chance.uniform(7.5, 16) * dpi / 72)
    font = ImageFont.truetype(str(path), size)
    page = Image.new("L", (int(6.5 * dpi), int(1.6 * size * LINES)))
    for i in range(LINES):
        words = ("".join(chance.choice(list(letters), chance.integers(2, 9))) for _ in range(9))
        ImageDraw.Draw(page).text((10, size * (0.2 + 1.6 * i)), " ".join(words), fill=255, font=font)
    ink = ndimage.gaussian_filter(numpy.asarray(page, numpy.float32) / 255, dpi / 300 * chance.uniform(0.5, 2.4))
    ink += ndimage.gaussian_filter(chance.normal(0, 1, ink.shape), 0.7) * chance.choice([0.02, 0.06, 0.1])
    black = ink > chance.uniform(0.25, 0.6)
    shapes = []
    for rows, columns in ndimage.find_objects(ndimage.label(black, numpy.ones((3, 3)))[0]):
        height, width = rows.stop - rows.start, columns.stop - columns.start
        if dpi / 50 <= min(height, width) and height <= 1.6 * size and 0.3 * height <= width <= 1.4 * height:
            points = (numpy.arange(4 * SIDE) + 0.5) / (4 * SIDE)
            dots = black[rows, columns][(points * height).astype(int)][:, (points * width).astype(int)]
            shapes.append(dots.reshape(SIDE, 4, SIDE, 4).mean((1, 3)))
    return numpy.array(shapes, numpy.float32).reshape(-1, SIDE, SIDE)


def all_ways(shapes):
    turned = [numpy.rot90(shapes, turns, (1, 2)) for turns in range(4)]
    return numpy.stack(turned + [shape[:, :, ::-1] for shape in turned], 1).reshape(len(shapes), 8, -1)


def share_too_much(scores, among):
    """How far each way is from being certain, or impossible, among some: the first is the right one."""
    likely = numpy.exp(scores[:, among] - scores[:, among].max(1, keepdims=True))
    likely /= likely.sum(1, keepdims=True)
    likely[:, 0] -= 1
    return likely


def taught(shapes, batch=384, speed=3e-3):
    chance = numpy.random.default_rng(1)
    net = [chance.normal(0, 0.15, (SIDE * SIDE, HIDDEN)), numpy.zeros(HIDDEN), chance.normal(0, 0.3, HIDDEN)]
    net = [part.astype(numpy.float32) for part in net]
    means, squares = [0 * part for part in net], [0 * part for part in net]
    for step in range(1, STEPS + 1):
        seen = all_ways(shapes[chance.integers(len(shapes), size=batch)]).reshape(8 * batch, -1)
        sums = numpy.maximum(seen @ net[0] + net[1], 0)
        scores = (sums @ net[2]).reshape(batch, 8)
        wrong = 0.4 * share_too_much(scores, range(8))
        wrong[:, [0, 2, 4, 6]] += share_too_much(scores, [0, 2, 4, 6])  # the lines of most pages are level
        wrong = (wrong / batch).reshape(-1, 1).astype(numpy.float32)
        back = wrong * net[2] * (sums > 0)
        slopes = [seen.T @ back, back.sum(0), (sums * wrong).sum(0)]
        now = speed * min(1, 2 * (1 - step / STEPS))
        for part, slope, mean, square in zip(net, slopes, means, squares):
            slope += 1e-4 * part
            mean += 0.1 * (slope - mean)
            square += 0.001 * (slope * slope - square)
            part -= now * mean / (1 - 0.9**step) / (numpy.sqrt(square / (1 - 0.999**step)) + 1e-8)
    return net


def written(net):
    def row(numbers):
        return ", ".join(f"{number:.2f}f" for number in numbers)

    yield "// Made by bench/letter_ways.py."
    yield f"constexpr float IN[SIDE * SIDE][{HIDDEN}] = {{"
    yield from (f"    {{{row(weights)}}}," for weights in net[0])
    yield "};"
    yield f"constexpr float BIAS[] = {{{row(net[1])}}};"
    yield f"constexpr float OUT[] = {{{row(net[2])}}};"


if __name__ == "__main__":
    scripts = fonts_with_letters(Path(sys.argv[1] if len(sys.argv) > 1 else "/usr/share/fonts"))
    random.seed(1)
    jobs = [(*random.choice(random.choice(scripts)), seed) for seed in range(PAGES)]
    with ProcessPoolExecutor(3) as pool:
        letters = numpy.concatenate(list(pool.map(shapes_of, jobs, chunksize=10)))
    TARGET.write_text("\n".join(written(taught(letters))) + "\n")
    print(f"{len(letters)} letters of {len(scripts)} scripts")
