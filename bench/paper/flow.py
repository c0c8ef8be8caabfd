"""How a story runs through the columns of a sheet and around what stands in its way."""
import re

from .markup import paragraph

MM = 96 / 25.4  # CSS pixels
NARROW = 22     # mm: beside an obstacle no text is set in less
LOW = 8         # mm: above and below it neither
SPACE = 3       # mm around an obstacle
CHARACTERS = 1.1  # at most on a square millimetre


def frames(obstacles, x, y, width, height):
    """The parts of a column that obstacles leave: top, height, and what stands beside the text in them."""
    parts, beside = [(y, y + height)], []
    for left, top, wide, high in obstacles:
        left, right, top, bottom = left - SPACE, left + wide + SPACE, top - 0.6 * SPACE, top + high + 0.8 * SPACE
        if right <= x + 0.5 or left >= x + width - 0.5 or bottom <= y or top >= y + height:
            continue
        if left - x >= NARROW and right >= x + width - LOW:
            beside.append(("right", top, x + width - left, bottom))
        elif x + width - right >= NARROW and left <= x + LOW:
            beside.append(("left", top, right - x, bottom))
        else:
            parts = [part for a, b in parts for part in ((a, min(b, top)), (max(a, bottom), b)) if part[1] - part[0] > LOW]
    for _, top, _, _ in beside:  # a frame of its own where the run-around begins: nothing above is moved by it
        parts = [part for a, b in parts for part in (((a, top), (top, b)) if a + LOW < top < b - LOW else ((a, b),))]
    return [(a, b - a, [(side, max(top - a, 0), wide, bottom - max(top, a)) for side, top, wide, bottom in beside
                        if top < b and bottom > a]) for a, b in parts]


def filled(sheet, width, height, beside, story, style):
    """As much of a story as a frame holds: its HTML, its text, and the rest of the story."""
    spacers = "".join(f'<div style="float:{side};clear:{side};width:0;height:{top}mm"></div>'
                      f'<div style="float:{side};clear:{side};width:{wide}mm;height:{high}mm"></div>'
                      for side, top, wide, high in beside)
    count, kinds, read, left = fitting(sheet, width, height, spacers, story, style), [], [], list(story)
    while left and count > 0:
        kind, text = left.pop(0)
        if letters(text) > count:
            at = [letter.end() for letter in re.finditer(r"\S", text)][count - 1]
            left.insert(0, ("rest", text[at:].strip()))
            text = text[:at] + ("-" if text[at - 1].isalpha() and text[at].isalpha() else "")
            kind += " cut"
        count -= letters(text)
        kinds.append(kind)
        read.append(text)
    if left and read and kinds[-1] in ("head", "sub"):  # a heading never ends a column
        left.insert(0, (kinds.pop(), read.pop()))
    return spacers + "".join(map(paragraph, kinds, read)), "\n".join(read), left


def fitting(sheet, width, height, spacers, story, style):
    """How many letters of a story a frame holds."""
    size = 1
    while size < len(story) and sum(len(text) for _, text in story[:size]) < width * height * CHARACTERS + 300:
        size += 1
    markup = "".join(paragraph(*part) for part in story[:size])
    page = sheet.laid_out(f'<div class=flow style="{style}">{spacers}{markup}</div>', width).pages[0]
    whole, count = re.sub(r"\s", "", "".join(text for _, text in story[:size])), 0
    for line, text in lines_of(page._page_box):
        if (line.position_y + line.height) / MM > height + 0.3:
            break
        count += letters(text)
        if text.endswith("-") and whole[count - 1:count] != "-":  # a hyphen of the line, not of the word
            count -= 1
    return count


def lines_of(box, line=None):
    """(line, text) of all words that were set."""
    if type(box).__name__ == "LineBox":
        line = box
    if type(box).__name__ == "TextBox":
        yield line, box.text
    for child in getattr(box, "children", ()):
        yield from lines_of(child, line)


def letters(text):
    return len(re.sub(r"\s", "", text))
