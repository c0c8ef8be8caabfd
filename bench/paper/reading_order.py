"""Whether the words of a PDF page lie in the file as a person reads them on paper."""
import html
import io
import re
import subprocess

import numpy
from PIL import Image

WORD = re.compile(r'<word xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)">([^<]*)')
SIZE = re.compile(r'<page width="([\d.]+)" height="([\d.]+)"')
LEAST_WORDS = 45
PALE = 45  # grey levels between ink and ground
STRANGE = re.compile(r"[\ue000-\uf8ff\ufffd\u0370-\u1cff\u2e80-\ud7ff]")  # signs of icon fonts, scripts that are not Latin


class Page:
    def __init__(self, pdf, number=1):
        self.pdf, self.number = pdf, str(number)
        text = subprocess.run(["pdftotext", "-q", "-raw", "-bbox", "-f", self.number, "-l", self.number, pdf, "-"],
                              capture_output=True, encoding="utf-8", errors="replace").stdout
        words = WORD.findall(text)
        self.size = [float(side) for side in SIZE.search(text).groups()] if words else [1, 1]
        self.texts = [html.unescape(word[4]) for word in words]
        self.boxes = numpy.array([word[:4] for word in words], float).reshape(-1, 4)
        self.heights = self.boxes[:, 3] - self.boxes[:, 1]

    def side_by_side(self):
        """The share of words that begin after a wide gap in their line."""
        left, _, right, _ = self.boxes.T
        gaps = (left[1:] - right[:-1]) / self.heights[1:]
        return (self.same_line(slice(1, None), slice(None, -1)) & (gaps > 1.4)).mean()

    def same_line(self, some, others):
        middles = self.boxes[:, 1] + self.boxes[:, 3]
        return abs(middles[some] - middles[others]) < 0.5 * self.heights[some]

    def fault(self):
        """What speaks against the page, if anything does."""
        count, letters = len(self.texts), "".join(self.texts)
        if count < LEAST_WORDS:
            return "hardly any text"
        if len(STRANGE.findall(letters)) > 0.004 * len(letters):
            return "strange signs"
        if sum(len(text) > 18 and text.isalpha() for text in self.texts) > max(1, 0.02 * count):
            return "words without spaces"
        if (self.boxes < -2).any() or (self.boxes[:, 2:] > numpy.array(self.size) + 2).any():
            return "text off the page"
        if self.overprinted() > 1 + 0.015 * count:
            return "text upon text"
        if self.right_before_left() > max(1, 0.012 * count) or self.broken_lines() > max(1, 0.015 * count):
            return "another order"
        drawn = subprocess.check_output(["pdftoppm", "-q", "-r", "72", "-gray", "-f", self.number, "-l", self.number, self.pdf])
        return "hidden text" if self.lost(Image.open(io.BytesIO(drawn))) else None

    def overprinted(self):
        left, top, right, bottom = self.boxes.T
        areas, found = (right - left) * (bottom - top), 0
        for n in range(len(areas) - 1):
            wide = numpy.minimum(right[n], right[n + 1:]) - numpy.maximum(left[n], left[n + 1:])
            high = numpy.minimum(bottom[n], bottom[n + 1:]) - numpy.maximum(top[n], top[n + 1:])
            found += ((wide > 0) & (high > 0) & (wide * high > 0.4 * numpy.minimum(areas[n], areas[n + 1:]))).any()
        return found

    def right_before_left(self):
        following = self.same_line(slice(1, None), slice(None, -1))
        return (following & (self.boxes[1:, 2] <= self.boxes[:-1, 0] + 1)).sum()

    def broken_lines(self):
        """Words whose neighbour to the right, a space away, comes at another time."""
        found = 0
        for n, height in enumerate(self.heights):
            gaps = (self.boxes[:, 0] - self.boxes[n, 2]) / height
            near = self.same_line(slice(None), n) & (gaps > -0.1) & (gaps < 0.42) & (abs(self.heights - height) < 0.2 * height)
            near[n] = False
            found += near.any() and abs(numpy.flatnonzero(near) - n).min() > 1
        return found

    def lost(self, image):
        """Whether words of the page can't be seen in its image."""
        grey = numpy.asarray(image.convert("L")).astype(int)
        scale = numpy.array(grey.shape[::-1] * 2) / numpy.array(self.size * 2)
        pale = 0
        for left, top, right, bottom in (self.boxes * scale).clip(0).astype(int):
            box = grey[top:bottom + 1, left:right + 1]
            pale += box.size == 0 or box.max() - box.min() < PALE
        return pale > 0.5 + 0.015 * len(self.boxes)
