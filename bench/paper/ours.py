"""Pages whose words and pictures are all our own: their stories are told by what stands on the everyday pages, and their
photographs are drawn. Such pages may lie beside the tests (bench/test_pages.py)."""
import copy
import functools
import itertools
import os
import zlib
from pathlib import Path
from xml.etree import ElementTree

import numpy
from PIL import Image, ImageFilter

from . import markup

HERE = Path(__file__).resolve().parent
PARAGRAPH = range(130, 300)  # letters: longer than a notice, and no table
LENGTH = {"novel": 2, "stars": 2}  # of our paragraphs for one of a source; others are as short as ours
PHOTO = 700, 500  # pixels


class Sources:
    """As sources.Sources, with drawn photographs."""

    def __init__(self, fonts, folder):
        self.files = self.folder = folder
        os.environ["FONTCONFIG_FILE"] = str(fonts)

    def photo(self, name):
        file = self.folder / f"{name.replace('/', '-')}.png"
        if not file.exists():
            drawn_photo(zlib.crc32(name.encode())).save(file)
        return file


def drawn_photo(seed):
    """Hills behind each other under a sky, with grain: light above, dark below, and no edge that is straight."""
    chance, (width, height) = numpy.random.default_rng(seed), PHOTO
    x, y = numpy.meshgrid(numpy.arange(width), numpy.arange(height))
    shade = 235 - 50 * y / height
    for hill in range(5):
        waves = sum(chance.uniform(10, 60) / k * numpy.sin(x * k / chance.uniform(60, 130) + chance.uniform(0, 6)) for k in (1, 2, 5))
        shade = numpy.where(y > height * (0.3 + 0.14 * hill) + waves, 190 - 36 * hill + 25 * numpy.sin((x + 2 * y) / 37), shade)
    grain = Image.fromarray(chance.normal(128, 90, (height, width)).clip(0, 255).astype(numpy.uint8)).filter(ImageFilter.GaussianBlur(2))
    return Image.fromarray((shade + 1.2 * (numpy.asarray(grain, float) - 128)).clip(0, 255).astype(numpy.uint8))


@functools.cache
def paragraphs():
    found = []
    for page in markup.pages(HERE / "everyday.xml"):
        for part in page.iter("p"):
            text = " ".join("".join(part.itertext()).split())
            if len(text) in PARAGRAPH and "|" not in text:
                found.append(text)
    return found


def told_by_us(page):
    """The page with our words in the place of those that others wrote."""
    page = copy.deepcopy(page)
    words = itertools.cycle(paragraphs())
    for _ in range(zlib.crc32(page.get("name").encode()) % len(paragraphs())):
        next(words)
    for article in page.iter("article"):
        for take in article.findall("take"):
            first, last = map(int, take.get("lines").split())
            count = (last - first + 1) * LENGTH.get(take.get("from").split("-")[0], 1)
            texts = [next(words) for _ in range(count)]
            if take.get("head"):
                texts[0] = " ".join(texts[0].split()[:6]).rstrip(",.;:")
            place = list(article).index(take)
            article.remove(take)
            for i, text in enumerate(texts):
                paragraph = ElementTree.Element("p")
                paragraph.text = text
                if i == 0 and take.get("head"):
                    paragraph.set("class", "head")
                article.insert(place + i, paragraph)
    return page
