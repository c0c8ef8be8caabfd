"""Sheets of columns that stand side by side, as different as offices set them: half of them are read across (prices, labels,
programmes, tables), half down (addresses, notices, lists, prose). Their text lies in the file in reading order."""
import random

import weasyprint

from .variants import FAMILIES

SHEET = "@page{{size:210mm 297mm;margin:{margin}mm}} body{{font:{size}pt/{step} '{family}'}} p{{margin:0 0 1mm}} h2,h3{{margin:0 0 2mm}}"
TABLE = '<table style="border-collapse:collapse;{style}">{rows}</table>'
CELL = '<td style="vertical-align:top;{style}">{text}</td>'


class Writer:
    def __init__(self, seed, vocabulary):
        self.chance, self.vocabulary = random.Random(seed), vocabulary

    def words(self, least, most):
        first, count = self.chance.randrange(len(self.vocabulary) - most), self.chance.randint(least, most)
        return " ".join(self.vocabulary[first:first + count]).capitalize()

    def name(self):
        return self.words(2, 2).title()

    def number(self):
        whole = self.chance.randint(1, 9999)
        return self.chance.choice([f"{whole / 100:.2f}", str(whole), f"£{whole % 100}", f"{whole % 12} €", f"from £{whole % 100}"])

    def time(self):
        number = self.chance.randint(7, 23)
        return self.chance.choice([f"{number}.30", f"{number} May", f"{number + 1990}", f"{number + 1970}–{number + 1990}", "Sunday"])

    # ---- read across ----

    def cells(self):
        """The text of a table and how its columns are aligned."""
        chance = self.chance
        first, others, sides = chance.choice([
            (lambda: self.words(1, 5), [self.number], ["left", chance.choice(["right", "right", "left"])]),
            (lambda: self.words(1, 2) + ":", [lambda: self.words(1, 7)], [chance.choice(["left", "left", "right"]), "left"]),
            (lambda: self.words(1, 2), [chance.choice([self.name, self.number])], [chance.choice(["left", "right"]), "left"]),
            (self.time, [lambda: self.words(2, 9) + chance.choice(["", "<br>" + self.name()])], ["left", "left"]),
            (lambda: self.words(2, 6), [self.time], ["left", "right"]),
            (lambda: self.words(1, 3), [lambda: self.words(12, 45)], ["left", "left"]),
            (lambda: self.words(1, 4), [chance.choice([self.number, self.number, self.name, self.time])
                                        for _ in range(chance.randint(2, 5))], ["left"] + ["right"] * 5)])
        return [[make() for make in (first, *others)] for _ in range(chance.randint(2, 12))], sides

    def rows(self):
        chance, (cells, sides) = self.chance, self.cells()
        room, gap = chance.choice([0, 0, .2, .5, 1, 2]), chance.uniform(2, 14)
        style = f"padding:{room}mm {gap}mm {room}mm 0;" + chance.choice(["", "", "border-bottom:.5pt solid"] if room >= .5 else [""])
        lines = ("".join(CELL.format(style=f"{style};text-align:{side}", text=text) for text, side in zip(row, sides)) for row in cells)
        return TABLE.format(style=chance.choice(["", "width:100%"]), rows="".join(f"<tr>{line}</tr>" for line in lines))

    # ---- read down ----

    def address(self):
        lines = [self.chance.choice([self.name(), self.words(1, 4), f"{self.chance.randint(1, 200)} {self.name()}"]) for _ in range(5)]
        return "<br>".join([self.name()] + lines[:self.chance.randint(1, 5)])

    def notice(self):
        return f"<p>{self.words(8, 60)}.</p>" + self.chance.choice(["", f"<p>{self.words(8, 40)}.</p>"])

    def items(self):
        sign, most = self.chance.choice(["", "", "• ", "– "]), self.chance.choice([2, 4, 8])
        return "".join(f"<div>{sign}{self.words(1, most)}</div>" for _ in range(self.chance.randint(2, 12)))

    def index(self):
        pages = lambda: ", ".join(str(self.chance.randint(1, 300)) for _ in range(self.chance.randint(1, 5)))
        return "".join(f"<div>{self.words(1, 3)}, {pages()}</div>" for _ in range(self.chance.randint(8, 40)))

    def prose(self):
        return f'<p style="text-align:{self.chance.choice(["justify", "left"])}">{self.words(40, 160)}.</p>'

    def beside(self):
        """Two to four texts; lists of prices side by side are alike."""
        chance, count = self.chance, self.chance.choice([2, 2, 2, 3, 3, 4])
        kind = chance.choice([self.address, self.notice, self.items, self.index, self.prose, self.rows, self.rows, None])
        seed, texts = chance.random(), []
        for number in range(count):
            if kind == self.rows:
                texts.append(Writer(seed, self.vocabulary[997 * number:]).rows())
            else:
                texts.append((kind or chance.choice([self.address, self.notice, self.items, self.rows]))())
        if chance.random() < .55 and kind != self.prose:
            texts = [f"<h3>{self.words(1, 3)}</h3>{text}" for text in texts]
        style = f"padding-right:{chance.uniform(4, 18)}mm;text-align:{chance.choice(['left'] * 5 + ['center'])}"
        cells = "".join(CELL.format(style=style, text=text) for text in texts)
        return TABLE.format(style=chance.choice(["width:100%", "width:100%;table-layout:fixed"]), rows=f"<tr>{cells}</tr>")


def write(file, number, vocabulary):
    """The sheet of that number."""
    writer = Writer(number, vocabulary)
    chance, body = writer.chance, ""
    for _ in range(chance.randint(2, 5)):
        part = chance.choice([writer.rows, writer.beside, writer.beside, writer.prose])()
        heading = chance.choice(["", f"<h2>{writer.words(1, 4)}</h2>"])
        body += f'<div style="margin-bottom:{chance.uniform(4, 16)}mm;width:{chance.choice([100, 100, 70, 50])}%">{heading}{part}</div>'
    css = SHEET.format(margin=chance.uniform(12, 28), size=chance.uniform(8, 12.5), step=chance.choice([1.1, 1.2, 1.3, 1.45, 1.6]),
                       family=chance.choice(FAMILIES))
    document = weasyprint.HTML(string=f"<body>{body}</body>").render(stylesheets=[weasyprint.CSS(string=css)])
    document.copy(document.pages[:1]).write_pdf(file)
