"""What scanners make of a printed sheet."""
import re
import subprocess
import tempfile
import zlib

import numpy
from PIL import Image, ImageFilter

INK, PAPER, NOISE = 22, 246, 3   # grey levels
BLUR = 0.6                       # pixels at 300 dpi
BLACK_BELOW = 140                # grey levels, for black and white
SLIDE = 500                      # points: wider sheets are paper
COPY_DPI = 100, 150, 400, 600
CROPS = (1, 0, 0, 0), (1, 1, 0, 0), (0, 3, 0, 0), (2, 1, 1, 3), (5, 5, 0, 0)  # pixels left, top, right, bottom


def scanned(pdf, dpi, black=False, noise=NOISE):
    """A page on the glass: a little askew and blurred, paper not quite white, ink not quite black."""
    chance = zlib.crc32(pdf.stem.encode())
    with tempfile.TemporaryDirectory() as folder:
        drawn = dpi * enlarged(pdf)
        subprocess.run(["pdftoppm", "-r", str(drawn), "-gray", "-singlefile", pdf, f"{folder}/page"], check=True)
        page = Image.open(f"{folder}/page.pgm").convert("L")
    page = page.rotate((chance % 11 - 5) * 0.07, Image.BICUBIC, fillcolor=255)
    page = page.filter(ImageFilter.GaussianBlur(BLUR * dpi / 300))
    page = noisy(page.point(lambda value: INK + value * (PAPER - INK) / 255), noise, chance)
    return black_and_white(page, BLACK_BELOW) if black else page


def enlarged(pdf):
    """Slides are made for a screen; on paper they fill a sheet."""
    size = re.search(r"Page size:\s+([\d.]+) x ([\d.]+)", subprocess.check_output(["pdfinfo", pdf], text=True))
    width, height = map(float, size.groups())
    return 720 / width if height < width < SLIDE else 1


def noisy(page, strength, seed):
    grey = numpy.asarray(page, numpy.float32)
    grey = grey + numpy.random.default_rng(seed).normal(0, strength, grey.shape)
    return Image.fromarray(grey.clip(0, 255).astype(numpy.uint8))


def black_and_white(page, below):
    return page.point(lambda value: 255 * (value >= below), "1")


def save(page, file, dpi):
    options = {"quality": 85} if file.suffix == ".jpg" else {"compress_level": 1}
    page.save(file, dpi=(dpi, dpi), **options)


def copies(file, folder):
    """The same sheet as other scanners would have given it: NAME.png or NAME.jpg for each."""
    if (folder / "crop5.png").exists():
        return
    folder.mkdir(parents=True, exist_ok=True)
    image = Image.open(file)
    dpi = round(float(image.info.get("dpi", (300,))[0])) or 300
    page, pdf, size = image.convert("L"), file.with_suffix(".pdf"), image.size
    moved = Image.new("L", (size[0] + 37, size[1] + 23), 255)
    moved.paste(page, (37, 23))
    save(page, folder / "jpeg.jpg", dpi)
    save(noisy(page.filter(ImageFilter.GaussianBlur(0.7)), 5, 1), folder / "grey.png", dpi)
    save(page.rotate(-0.4, Image.BICUBIC, True, fillcolor=255), folder / "askew.png", dpi)
    save(page.resize((size[0] * 2 // 3, size[1] * 2 // 3), Image.LANCZOS), folder / "smaller.png", dpi * 2 // 3)
    save(black_and_white(moved, 140), folder / "moved.png", dpi)
    save(page.point(lambda value: 46 + value * 0.68).filter(ImageFilter.GaussianBlur(0.5)), folder / "pale.png", dpi)
    for other in COPY_DPI:
        scale = other / dpi
        again = scanned(pdf, other) if pdf.exists() else page.resize([round(side * scale) for side in size], Image.LANCZOS)
        save(again, folder / f"dpi{other}.png", other)
    for number, (left, top, right, bottom) in enumerate(CROPS, 1):
        save(image.crop((left, top, size[0] - right, size[1] - bottom)), folder / f"crop{number}.png", dpi)
