"""Pages set anew, as another office would have: in other typefaces and sizes, with other gaps in their tables, with fewer
rows, and scanned at another resolution. What reads well only as it was set first shows here."""
import copy
import random
import re

from .sheet import Sheet

FAMILIES = ("Liberation Serif", "Liberation Sans", "Carlito", "Caladea", "Lato", "Open Sans", "Roboto", "DejaVu Sans",
            "Latin Modern Roman", "P052", "Nimbus Sans", "EB Garamond", "Gentium Plus", "Cabin", "Inter", "Vollkorn")
TYPEWRITERS = ("Courier", "Mono", "Typewriter")  # their tables stand on their widths
SCANS = ("150", "200", "240", "300", "300", "300 black and white", "400")
LEAST_SIZE = 0.7


class Placed(Sheet):
    """A sheet that knows how much of it lies on each other."""
    def __init__(self, *given):
        self.places = []
        super().__init__(*given)

    def keep_away(self, element, *place):
        self.places.append(place)
        super().keep_away(element, *place)

    def crowded(self):
        """Square millimetres that two pieces share, and many for one that runs off the sheet."""
        area = sum(1000 for _, top, _, height in self.places if top + height > self.size[1] - 4)
        for i, (x, y, width, height) in enumerate(self.places):
            for left, top, across, down in self.places[i + 1:]:
                shared = min(x + width, left + across) - max(x, left), min(y + height, top + down) - max(y, top)
                area += max(shared[0], 0) * max(shared[1], 0)
        return area


def varied(page, number, sources):
    """The sheet of a page's variant, and how it is scanned; larger type becomes smaller until all has room."""
    chance = random.Random(f"{page.get('name')} {number}")
    families, page = {}, copy.deepcopy(page)
    for table in page.iter("table"):
        shorten(table, chance)
    size, gap, scan = chance.uniform(0.88, 1.1), chance.uniform(0.8, 1.25), chance.choice(SCANS)
    allowed = Placed(page, sources).crowded() + 2
    while True:
        sheet = Placed(set_anew(page, lambda name: families.setdefault(name, chance.choice(FAMILIES)), size, gap), sources)
        size *= 0.95
        if sheet.crowded() <= allowed or size < LEAST_SIZE:
            return sheet, scan


def set_anew(page, family, size, gap):
    page = copy.deepcopy(page)
    for element in page.iter():
        for styles in ("css", "style"):
            if styles in element.keys():
                element.set(styles, restyled(element.get(styles), family, size))
    for table in page.iter("table"):
        widen_first_column(table.findall("col"), gap)
    return page


def shorten(table, chance):
    """Some rows of a long table go, but for its first and its last; cells that stand beside several rows keep them."""
    rows = table.findall("tr")
    if len(rows) < 6 or table.find(".//*[@rowspan]") is not None:
        return
    for row in chance.sample(rows[1:-1], chance.randrange(len(rows) // 3 + 1)):
        table.remove(row)


def restyled(styles, family, size):
    def other(name):
        return name[0] if any(fixed in name[1] for fixed in TYPEWRITERS) else f"'{family(name[1])}'"

    def scaled(length):  # thin ones are rules
        return f"{float(length[1]) * size:.2f}pt" if float(length[1]) > 4 else length[0]
    return re.sub(r"(\d+(?:\.\d+)?)pt", scaled, re.sub(r"'([A-Z][A-Za-z0-9 ]+)'", other, styles))


def widen_first_column(columns, factor):
    """The table stays as wide as it is."""
    if len(columns) < 2:
        return
    widths = [float(re.search(r"width:([\d.]+)", column.get("style"))[1]) for column in columns]
    first = min(widths[0] * factor, 0.8 * sum(widths))
    rest = (sum(widths) - first) / sum(widths[1:])
    for column, width in zip(columns, [first] + [width * rest for width in widths[1:]]):
        column.set("style", f"width:{width:.2f}mm")
