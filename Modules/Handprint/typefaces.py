#!/usr/bin/env python3
"""Draws typefaces that look written, for learn_digits: a row each, the digits first, then letters and signs that are none.

typefaces.py PACKAGES typefaces.png    PACKAGES is a folder for the Debian packages, which are fetched once
"""
import pathlib
import sys

from PIL import Image, ImageDraw, ImageFont

sys.path.append(str(pathlib.Path(__file__).resolve().parents[2] / "bench"))
import packages  # noqa: E402

TYPEFACES = {
    "fonts-bwht": ["BecauseWeBuild-Regular", "BecauseWeConnect-Regular", "BecauseWeLearn-Regular",
                   "BecauseWeMentor-Regular"],
    "fonts-comic-neue": ["ComicNeue-Bold", "ComicNeue-Light"],
    "fonts-dancingscript": ["DancingScript-Regular"],
    "fonts-humor-sans": ["Humor-Sans"],
    "fonts-klee": ["KleeOne-Regular", "KleeOne-SemiBold"],
    "fonts-seto": ["setofont"],
}
SIGNS = "0123456789" + "ACEFGHJKLMNPQRTUVWXYadefhkmnprtuvwxy+%&?"
CELL = 72  # pixels
HEIGHT = 56  # of the digits


def height_of_digits(font):
    boxes = [font.getbbox(digit) for digit in SIGNS[:10]]
    return max(box[3] for box in boxes) - min(box[1] for box in boxes)


def draw_row(sheet, top, file):
    size = 200
    font = ImageFont.truetype(str(file), size * HEIGHT // height_of_digits(ImageFont.truetype(str(file), size)))
    for i, sign in enumerate(SIGNS):
        cell = Image.new("L", (CELL, CELL))
        left, upper, right, lower = font.getbbox(sign)
        ImageDraw.Draw(cell).text(((CELL - left - right) / 2, (CELL - upper - lower) / 2), sign, font=font, fill=255)
        sheet.paste(cell, (CELL * i, top))


def main(folder, out):
    folder = pathlib.Path(folder)
    files = []
    for package, names in TYPEFACES.items():
        packages.unpack(package, folder, folder / package)
        files += [next((folder / package).rglob(name + ".?tf")) for name in names]
    sheet = Image.new("L", (CELL * len(SIGNS), CELL * len(files)))
    for i, file in enumerate(files):
        draw_row(sheet, CELL * i, file)
    sheet.save(out)


if __name__ == "__main__":
    if len(sys.argv) != 3:
        sys.exit(__doc__)
    main(*sys.argv[1:])
