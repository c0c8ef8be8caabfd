"""Scans that need little room: black and white, or of a few greys that no noise keeps from being packed."""
import numpy
from PIL import Image, ImageDraw, ImageFilter, ImageFont

from . import scan

DPI = 200
GREYS = 12
LOOKS = {}


def look(make):
    """make(pdf) -> an image and its resolution across and down."""
    LOOKS[make.__name__.replace("_", "-")] = make
    return make


def save(scanned, target):
    image, dpi = scanned
    if image.mode == "1":
        image.save(target.with_suffix(".tif"), compression="group4", dpi=dpi)
    else:
        image.quantize(GREYS, dither=Image.Dither.NONE).save(target.with_suffix(".png"), optimize=True, dpi=dpi)


def drawn(pdf, dpi=DPI):
    """Levels from 0, black, to 1, a little soft; with places in inches."""
    page = numpy.asarray(scan.scanned(pdf, dpi, noise=0), numpy.float32) / 255
    y, x = numpy.mgrid[:page.shape[0], :page.shape[1]].astype(numpy.float32) / dpi
    return page, x, y


def grey_levels(page):
    return Image.fromarray((page.clip(0, 1) * 255).astype(numpy.uint8)), (DPI, DPI)


@look
def black(pdf):
    return scan.scanned(pdf, DPI, True), (DPI, DPI)


@look
def grey(pdf):
    return grey_levels(drawn(pdf)[0])


@look
def askew(pdf):
    """The sheet lies a little turned on a light lid."""
    page = scan.scanned(pdf, 150, noise=0).convert("L")
    return page.rotate(-0.3, Image.BICUBIC, fillcolor=225), (150, 150)


@look
def faint(pdf):
    """Toner that is nearly used up."""
    return grey_levels(0.95 - 0.25 * (0.96 - drawn(pdf)[0]))


@look
def fold(pdf):
    """A book that does not lie flat, and a crease across the sheet."""
    page, x, y = drawn(pdf)
    crease = abs(y - 0.46 * y.max())
    return grey_levels(page * (1 - 0.4 * numpy.exp(-x / 0.5)) * (1 - 0.35 * numpy.exp(-crease / 0.03)))


@look
def through(pdf):
    """Thin paper, printed on both sides and turned over its short edge."""
    page = drawn(pdf)[0]
    other = Image.fromarray((page[::-1] * 255).astype(numpy.uint8)).filter(ImageFilter.GaussianBlur(1))
    return grey_levels(page * (0.8 + 0.2 * numpy.asarray(other, numpy.float32) / 255))


@look
def stamped(pdf):
    """A worn rubber stamp, put on by hand over the last lines."""
    page = drawn(pdf)[0]
    words, (width, height) = stamped.words.split("\n"), (360, 170)
    stamp = Image.new("L", (width, height))
    draw = ImageDraw.Draw(stamp)
    draw.rectangle((3, 3, width - 4, height - 4), outline=255, width=5)
    for line, size in enumerate((56, 40)):
        font = ImageFont.truetype("DejaVuSans-Bold.ttf", size)
        draw.text((width / 2, height * (0.31 + 0.39 * line)), words[line], 255, font, "mm")
    ink = numpy.asarray(stamp.rotate(9, Image.BICUBIC, expand=True), numpy.float32) / 255
    place = numpy.s_[stamped.top:stamped.top + ink.shape[0], stamped.left:stamped.left + ink.shape[1]]
    page[place] *= 1 - 0.5 * ink
    return grey_levels(page)


stamped.words = "RECEIVED\n12 MAR 1998"
stamped.left, stamped.top = 200, 1800


@look
def squares(pdf):
    page, x, y = drawn(pdf)
    return grey_levels(page * numpy.where((x % 0.2 < 0.008) | (y % 0.2 < 0.008), 0.78, 1))


@look
def dark_squares(pdf):
    page, x, y = drawn(pdf)
    return grey_levels(page * numpy.where((x % 0.157 < 0.01) | (y % 0.157 < 0.01), 0.68, 1))


@look
def waves(pdf):
    """The paper of certificates and cheques."""
    page, x, y = drawn(pdf)
    lines = sum(abs(numpy.sin(33 * y + (4 + k) * numpy.sin(300 * x / (70 + 20 * k)) + k)) < 0.12 for k in range(3))
    return grey_levels(page * numpy.where(lines, 0.78, 1))


@look
def fax(pdf):
    page = scan.scanned(pdf, DPI)
    small = page.resize((round(page.width * 204 / DPI), round(page.height * 98 / DPI)), Image.BOX)
    return scan.black_and_white(small, 150), (204, 98)


@look
def needles(pdf):
    """Dots of a ribbon, 120 to the inch across and 144 down, that hardly touch."""
    page = scan.scanned(pdf, 720).filter(ImageFilter.BoxBlur(2))
    levels = numpy.asarray(page)[2::5, 3::6] < 140
    dots = numpy.zeros((levels.shape[0] * 5, levels.shape[1] * 6), numpy.uint8)
    for row in range(4):
        for column in range(4):
            if (row, column) not in ((0, 0), (0, 3), (3, 0), (3, 3)):
                dots[row::5, column::6] = levels
    paper = Image.fromarray(255 - 255 * dots).filter(ImageFilter.GaussianBlur(1.2))
    return scan.black_and_white(paper.resize([round(side * 300 / 720) for side in paper.size], Image.BOX), 150), (300, 300)


@look
def needles_on_side(pdf):
    """Wide lists are often fed so."""
    page, dpi = needles(pdf)
    return page.transpose(Image.Transpose.ROTATE_90), dpi
