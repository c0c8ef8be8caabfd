#!/usr/bin/env python3
"""letter_ways.py [FONTS]: teaches the network of Engine/ImgProc/turning/letter_ways.cpp which way letters stand.

It sees letters of all fonts in the folder (/usr/share/fonts), of as many scripts as they have, as soft, noisy and broken as print
that shows through paper. The more scripts, the better: letters of a script that it never saw may look mirrored to it, as Khmer
ones did. Debian's fonts-noto-core and fonts-noto-cjk have them all. Needs python3-fonttools, python3-numpy, python3-pil and
python3-scipy.

A letter alone tells little: a mirrored N is a letter in Russia. So it is taught some letters of a page at a time, and keeps as
many opinions of each as there are KINDS of letters; which kind a page has is seen from all its letters.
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
SIDE, HIDDEN, KINDS = 8, 32, 4  # cells of a shape, across and down; inner sums; kinds of letters
PAGES, STEPS = 5800, 26000
GROUPS, TOGETHER = 32, 12  # pages in a step, and letters of each

# As often as a letter is printed, roughly: e is on every line, and looks to the right.
LATIN = "etaoinshrdlucmfwypvbgkqjxz" + "etaoinshrdlu" * 2 + "etaoin" * 3 + "ETAOINSHRDLUCMFWYPVBGK0123456789"
CYRILLIC = "оеаинтсрвлкмдпуяыьгзбчйхжшюцщэфъ" + "оеаинтсрвлкмдпу" * 3 + "АБВГДЕЖЗИКЛМНОПРСТУФХЧШЭЮЯ"
GREEK = "αοιετσνηυρπκμλωςγδχθφβξζψ" + "αοιετσνηυρπκμλ" * 3 + "ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ"
OTHERS = [(0x5D0, 0x5EA), (0x628, 0x64A), (0x561, 0x586), (0x10D0, 0x10F0), (0xE01, 0xE44), (0x905, 0x94D), (0x985, 0x9CC),
          (0xA05, 0xA4C), (0xA85, 0xACC), (0xB85, 0xBCC), (0xC05, 0xC4C), (0xC85, 0xCCC), (0xD05, 0xD4C), (0xE81, 0xEC4),
          (0x1000, 0x103E), (0x1200, 0x12D5), (0x1780, 0x17D2), (0xD85, 0xDDF), (0xB05, 0xB4C), (0xF40, 0xF80), (0x13A0, 0x13F4),
          (0x780, 0x7B0), (0x7CA, 0x7EA), (0x1401, 0x1676), (0x3042, 0x3093), (0x30A2, 0x30F3), (0x4E00, 0x5FFF), (0x6000, 0x7FFF),
          (0x8000, 0x9FA0), (0xAC00, 0xC3FF), (0xC400, 0xD7A0)]
SCRIPTS = [LATIN, CYRILLIC, GREEK] * 6 + [LATIN.upper(), "0123456789"] * 3 + [CYRILLIC.upper(), GREEK.upper()]
SCRIPTS += ["".join(map(chr, range(first, last + 1))) for first, last in OTHERS]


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
    """The letters of some lines as the engine sees them, each within its box: pale ones are sharpened before they are cut."""
    path, letters, seed = job
    chance = numpy.random.default_rng(seed)
    dpi = int(chance.choice([150, 200, 200, 200]))
    size, lines = int(chance.uniform(7.5, 16) * dpi / 72), int(chance.integers(4, 10))
    font = ImageFont.truetype(str(path), size)
    page = Image.new("L", (int(6.5 * dpi), int(1.6 * size * lines) + 20))
    for i in range(lines):
        words = ("".join(chance.choice(list(letters), chance.integers(2, 9))) for _ in range(9))
        ImageDraw.Draw(page).text((10, size * (0.2 + 1.6 * i)), " ".join(words), fill=255, font=font)
    print_ = numpy.asarray(page, numpy.float32) / 255
    strength, noise = chance.uniform(0.04, 0.28), chance.choice([0.5, 1, 2, 3]) / 230 * 150 / dpi  # shares of the paper's level
    ink = ndimage.gaussian_filter(print_, dpi / 300 * chance.uniform(0.5, 3.2))
    ink += chance.normal(0, noise / strength, ink.shape).astype(numpy.float32)
    if chance.integers(3):  # as stronger_print.cpp does
        ink = 5 * ndimage.uniform_filter(ink, 3) - 4 * ndimage.uniform_filter(ink, 7)
        ink = numpy.clip(ink, 0, 0.245 / strength)
        black = ink > chance.uniform(0.4, 0.6) * numpy.percentile(ink[print_ >= 0.8 * print_.max()], 90)
    else:  # ordinary print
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


def shares(sums):
    """How likely each way and kind is among these."""
    likely = numpy.exp(sums - sums.max((1, 2), keepdims=True))
    return likely / likely.sum((1, 2), keepdims=True)


def share_too_much(sums):
    """How far each way and kind is from its right share. Letters of this side are upright or turned; most lines are level."""
    wrong = numpy.zeros_like(sums)
    for right, among, weight in ([0, 2], [0, 2, 4, 6], 1), ([0, 2, 4, 6], list(range(8)), 0.3), ([0], [0, 2], 0.5):
        wrong[:, among] += weight * shares(sums[:, among])
        wrong[:, right] -= weight * shares(sums[:, right])
    return wrong


def taught(pages, speed=3e-3):
    chance = numpy.random.default_rng(1)
    net = [chance.normal(0, 0.15, (SIDE * SIDE, HIDDEN)), numpy.zeros(HIDDEN), chance.normal(0, 0.3, (HIDDEN, KINDS))]
    net = [part.astype(numpy.float32) for part in net]
    means, squares = [0 * part for part in net], [0 * part for part in net]
    for step in range(1, STEPS + 1):
        some = [pages[i][chance.integers(len(pages[i]), size=TOGETHER)] for i in chance.integers(len(pages), size=GROUPS)]
        seen = all_ways(numpy.concatenate(some)).reshape(-1, SIDE * SIDE)
        inner = numpy.maximum(seen @ net[0] + net[1], 0)
        sums = (inner @ net[2]).reshape(GROUPS, TOGETHER, 8, KINDS).sum(1)
        wrong = share_too_much(sums) / (GROUPS * TOGETHER)
        wrong = numpy.repeat(wrong[:, None], TOGETHER, 1).reshape(-1, KINDS).astype(numpy.float32)
        back = wrong @ net[2].T * (inner > 0)
        slopes = [seen.T @ back, back.sum(0), inner.T @ wrong]
        now = speed * min(1, 2 * (1 - step / STEPS))
        for part, slope, mean, square in zip(net, slopes, means, squares):
            slope += 1e-5 * part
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
    yield f"constexpr float OUT[{HIDDEN}][{KINDS}] = {{"
    yield from (f"    {{{row(weights)}}}," for weights in net[2])
    yield "};"


if __name__ == "__main__":
    scripts = fonts_with_letters(Path(sys.argv[1] if len(sys.argv) > 1 else "/usr/share/fonts"))
    random.seed(1)
    jobs = [(*random.choice(random.choice(scripts)), seed) for seed in range(PAGES)]
    with ProcessPoolExecutor() as pool:
        pages = [shapes for shapes in pool.map(shapes_of, jobs, chunksize=10) if len(shapes) >= TOGETHER]
    TARGET.write_text("\n".join(written(taught(pages))) + "\n")
    print(f"{sum(map(len, pages))} letters of {len(scripts)} scripts")
