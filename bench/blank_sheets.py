#!/usr/bin/env python3
"""blank_sheets.py [COUNT [FIRST]]: whether blank sheets stay blank, whatever their paper.

Makes sheets (500 unless told otherwise) of white, grey and tinted paper with a scanner's noise, texture, uneven light,
print that shows through from the back, and compression, and has the library prepare and read each. Wrong is a sheet that
comes out black, that has a letter, or that ImgIsEmpty does not call blank. Every fifth sheet bears one pale line, a page
number, a pencil note or a stamp; wrong is then one that counts as blank. BIN names another folder with the library than
build/release/bin, SAVE a folder for the wrong sheets, BACKS one with scanned pages that show through in place of set text.

Needs the packages python3-numpy, python3-pil and fonts-dejavu-core, and Debian's own python3.
"""
import ctypes
import io
import math
import os
import sys
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path

import numpy
from PIL import Image, ImageDraw, ImageFilter, ImageFont, ImageOps

PROJECT = Path(__file__).resolve().parent.parent
BIN = Path(os.environ.get("BIN", PROJECT / "build/release/bin"))
FONT = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf"
MARKS = ["pale line", "page number", "pencil note", "stamp"]
BACKS = sorted(Path(os.environ["BACKS"]).glob("*.png")) if "BACKS" in os.environ else []
TEXT = "the quick brown fox jumps over the lazy dog and runs away through the wide green fields "


def smooth(field, *axes):
    """Blurred along these axes, with the spread it had before."""
    blurred = field
    for axis in axes:
        blurred = blurred + numpy.roll(blurred, 1, axis)
    return blurred * 2 ** (-len(axes) / 2)


def texture(chance, height, width):
    """Clouds, fibres or the lines of a sieve, a few levels deep."""
    kind, depth = chance.integers(5), chance.uniform(1, 5)
    if kind == 0:
        coarse = chance.normal(0, depth / 2, (height // 16 + 2, width // 16 + 2)).astype(numpy.float32)
        return numpy.asarray(Image.fromarray(coarse).resize((width, height), Image.BICUBIC))
    if kind == 1:
        return smooth(chance.normal(0, depth / 2, (height, width)), *3 * [chance.integers(2)])
    if kind == 2:
        return depth / 2 * numpy.sin(numpy.arange(height) * 2 * math.pi / chance.uniform(4, 30))[:, None]
    return 0


def light(chance, height, width):
    """Falls off to one side, to the corners, or along one edge."""
    y, x = numpy.linspace(-.5, .5, height)[:, None], numpy.linspace(-.5, .5, width)[None, :]
    angle, depth = chance.uniform(0, 2 * math.pi), chance.choice([0, 0, .03, .08, .15])
    field = 1 - depth * (.5 + x * math.cos(angle) + y * math.sin(angle))
    if chance.integers(4) == 0:
        field = field * (1 - chance.uniform(.05, .4) * numpy.exp(-(x + .5) / chance.uniform(.005, .05)))
    return field


def back(chance, height, width, dpi):
    """White on black."""
    if BACKS:
        with Image.open(BACKS[chance.integers(len(BACKS))]) as page:
            return ImageOps.invert(ImageOps.pad(page.convert("L"), (width, height), color=255))
    page = Image.new("L", (width, height), 0)
    pen, font = ImageDraw.Draw(page), ImageFont.truetype(FONT, dpi * 11 // 72)
    for line in range(height // 10, height * 9 // 10, dpi // 5):
        pen.text((width // 10, line), TEXT[line % 40:][:width // (dpi // 11)], fill=255, font=font)
    return page


def show_through(chance, height, width, dpi):
    """The back's print, mirrored and soft: the share of light that it takes."""
    page = back(chance, height, width, dpi).transpose(Image.FLIP_LEFT_RIGHT)
    page = page.filter(ImageFilter.GaussianBlur(dpi / 100 * chance.uniform(.4, 1.2)))
    return 1 - chance.uniform(.01, .28) * numpy.asarray(page, numpy.float32) / 255


def mark(chance, kind, page, dpi):
    """Something that somebody wrote on the sheet."""
    width, height = page.size
    pen = ImageDraw.Draw(page)

    def font(points):
        return ImageFont.truetype(FONT, dpi * points // 72)

    if kind == "pale line":
        pen.text((width // 8, chance.integers(height // 8, height * 7 // 8)), TEXT[:40], fill=170, font=font(11))
    elif kind == "page number":
        pen.text((width // 2, height * 14 // 15), str(chance.integers(10, 99)), fill=30, font=font(10))
    elif kind == "pencil note":
        x, y = chance.integers(width // 6, width // 2), chance.integers(height // 6, height * 5 // 6)
        for _ in range(12):
            points = [(x + k * dpi / 60, y + chance.normal(0, dpi / 18)) for k in range(5)]
            pen.line(points, fill=130, width=max(2, dpi // 90), joint="curve")
            x += dpi / 11
    else:
        stamp = Image.new("L", (dpi * 2, dpi * 3 // 4), 255)
        inner = ImageDraw.Draw(stamp)
        inner.rectangle((4, 4, dpi * 2 - 5, dpi * 3 // 4 - 5), outline=110, width=max(2, dpi // 60))
        inner.text((dpi // 5, dpi // 5), "RECEIVED", fill=110, font=font(20))
        page.paste(stamp.rotate(chance.uniform(-15, 15), fillcolor=255, expand=True), (width // 3, height // 4))


def make(number):
    """(pixels, resolution, what is on the sheet)"""
    chance = numpy.random.default_rng(number)
    dpi = int(chance.choice([150, 200, 300]))
    width, height = int(8.27 * dpi), int(11.69 * dpi)
    kind = MARKS[number // 5 % len(MARKS)] if number % 5 == 4 else ""
    page = Image.new("L", (width, height), 255)
    if kind:
        mark(chance, kind, page, dpi)
    pixels = chance.uniform(225, 253) * light(chance, height, width) * numpy.asarray(page, numpy.float32) / 255
    if number % 4 == 1 and kind in ("", "page number"):
        pixels = pixels * show_through(chance, height, width, dpi)
    noise = chance.normal(0, chance.choice([0, .7, 1.5, 3, 6]), (height, width))
    pixels = pixels + texture(chance, height, width) + (smooth(noise, 0, 1) if chance.integers(3) == 0 else noise)
    if number % 3 == 0:
        pixels = pixels[:, :, None] * chance.uniform(.88, 1, 3)
    pixels = numpy.clip(pixels, 0, 255).astype(numpy.uint8)
    if chance.integers(3) == 0:
        packed = io.BytesIO()
        Image.fromarray(pixels).save(packed, "JPEG", quality=int(chance.integers(50, 95)))
        pixels = numpy.asarray(Image.open(packed))
    return pixels, dpi, kind


def read(number, library=[]):
    if not library:
        library.append(ctypes.CDLL(str(BIN / "libqvkit.so")))
        library[0].ZovInit(0)
    call, pointer = library[0], ctypes.c_void_p
    pixels, dpi, kind = make(number)
    page, bits, count, answer = pointer(), pointer(), ctypes.c_int32(), ctypes.c_int32()
    call.ImgNew(pixels.shape[1], pixels.shape[0], dpi, dpi, 8 * (pixels.ndim == 2) or 24, ctypes.byref(page))
    call.ImgLockBitmap(page, ctypes.byref(bits))
    stride = (pixels.shape[1] * (1 if pixels.ndim == 2 else 3) + 3) // 4 * 4
    for y, line in enumerate(pixels):
        data = line.tobytes()
        ctypes.memmove(bits.value + y * stride, data, len(data))
    call.ImgUnlockBitmap(page)

    found = []
    call.ImgIsEmpty(page, ctypes.byref(answer))
    if bool(answer.value) == bool(kind):
        found.append("counts as blank" if kind else "does not count as blank")
    call.ZovPreprocessImg(page)
    call.ImgAskInversion(page, ctypes.byref(answer))
    if answer.value:
        found.append("black")
    if call.ZovLocateZones(page, None) == 0:
        call.ZovRecognize(page, None)
    text = pointer()
    call.ImgGetText(page, ctypes.byref(text), ctypes.byref(count))
    if count.value and not kind:
        found.append(f"{count.value} letters")
    if not count.value and kind in ("pale line", "page number"):
        found.append("unread")
    call.ZovFreeImg(page)
    if found and "SAVE" in os.environ:
        Image.fromarray(pixels).save(Path(os.environ["SAVE"]) / f"{number}.png", dpi=(dpi, dpi))
    return f"{number}: {dpi} dpi, {kind or 'blank'}: {', '.join(found)}" if found else ""


def main():
    count = int(sys.argv[1]) if len(sys.argv) > 1 else 500
    first = int(sys.argv[2]) if len(sys.argv) > 2 else 0
    with ProcessPoolExecutor(int(os.environ.get("JOBS", os.cpu_count()))) as pool:
        wrong = [line for line in pool.map(read, range(first, first + count)) if line]
    print("\n".join(wrong + [f"{len(wrong)} of {count} sheets are wrong"]))


if __name__ == "__main__":
    main()
