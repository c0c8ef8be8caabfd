"""Pages whose text does not stand on white alone, or not alone in its line: slides with bars, notes in grey boxes, running
heads and page numbers above one, two and three columns, white print on photographs, and covers; eight of each."""
from xml.etree import ElementTree

FONTS = ("Liberation Serif", "Liberation Sans", "Carlito", "Gentium Plus", "Open Sans", "Liberation Serif", "Lato",
         "Linux Libertine O")
PHOTOS = "dune", "greenmeadow", "storm", "garden", "infinite-sea", "wood", "fallenleaf", "path"
SHADES = "#404040", "#204060", "#7a1f1f", "#2e5d34", "#5a5a5a", "#303070", "#000000", "#6b4a1c"
PALE = "#d0d0d0", "#e4e4e4", "#dfe8f2", "#f3e9c8", "#cccccc", "#e9e9e9", "#d8ead8", "#dddddd"
SUBJECTS = [line.split(" | ") for line in """
Safety in the workshop | Wear goggles at the lathe | Tie back long hair | Stop the machine before you measure
Results of the third quarter | Sales rose by 4 per cent | Two shops were closed | The new store opens in March
How bees find their way | They learn the place of the sun | Old paths are danced to others | Rain keeps all of them at home
A bridge for the old harbour | It opens in nine minutes | Cyclists have a lane of their own | The ferry goes on until June
Planning a small garden | Measure the shade at noon | Plant tall things to the north | Leave room for a bench
What the survey tells us | 1,248 answers came back | Most readers want longer articles | One in ten never opens the magazine
Repairing a wooden boat | Dry the hull for three weeks | Replace what the knife enters | Paint below the line last
Lessons from the flood | Pumps stood too low | Neighbours warned each other first | The road needs a second way out
""".strip().split("\n")]


def pages():
    for kind in (slide, note, head, on_photo, cover):
        for i, subject in enumerate(SUBJECTS):
            size, inner = kind(i, *subject)
            page = ElementTree.fromstring(f"<page>{inner}</page>")
            page.attrib.update(name=f"{kind.__name__}-{i + 1}".replace("_", "-"), kind=kind.__name__, size=size,
                               scan="300" if i % 4 else "200", css=f"body{{font:11pt/1.35 '{FONTS[i]}'}} p{{margin-bottom:8pt}}",
                               **({"held": "yes"} if i % 2 else {}))
            yield page


def text(place, words, style="", **more):
    told = "".join(f' {key}="{value}"' for key, value in more.items())
    return f'<text at="{place}" style="{style}"{told}>{words}</text>'


def slide(i, title, *points):
    items = "".join(f"<li>{point}</li>" for point in points)
    low = i % 3 == 0
    return "254 190.5", (text("0 8 254" if i % 2 else "12 10 230", title, f"background:{SHADES[i]};color:white;"
                              f"font-size:{26 + i}pt;font-weight:bold", pad=5) +
                         text("24 60 200", f"<ul>{items}</ul>", "font-size:19pt") +
                         (f'<box at="0 178 254 12.5" style="background:{SHADES[i]}"/>' if low else "") +
                         text("14 181 100", "Northfield College", "font-size:10pt" + ";color:white" * low, free="yes") +
                         text("226 181 14", str(i + 4), "font-size:10pt;text-align:right" + ";color:white" * low, free="yes"))


def note(i, title, *points):
    return "210 297", (text("25 22 160", title, "font-size:20pt;font-weight:bold") +
                       f'<article at="25 36 160 60" columns="1"><take from="news-{i + 1}" lines="1 5"/></article>' +
                       text("25 104 160" if i % 2 else "45 104 110", f"<b>Note:</b> {points[0]}. {points[1]}. {points[2]}.",
                            f"background:{PALE[i]}", pad=4) +
                       f'<article at="25 136 160 70" columns="1"><take from="news-{i + 11}" lines="1 6"/></article>' +
                       text("25 278 160", f"Page {i + 7}", "font-size:9pt;text-align:center", free="yes"))


def head(i, title, *_):
    columns, number, size = (1, 2, 3, 2, 1, 3, 2, 2)[i], (128, 9, 47, 1204, 31, 86, 215, 63)[i], 9 + i % 3
    places = ("25 16 100", "165 16 20"), ("25 16 20", "85 16 100")
    ends = (places[0], (title, number)) if i % 2 == 0 else (places[1], (number, title))
    words = "".join(text(place, str(word), f"font-size:{size}pt" + ";text-align:right" * (place == ends[0][1]), free="yes")
                    for place, word in zip(*ends))
    rule = '<box at="25 22 160 0.2"/>' if i % 3 == 0 else ""
    return "210 297", (words + rule + f'<article at="25 27 160 {230 - 10 * i}" columns="{columns}" gutter="6">'
                       f'<take from="novel-{i % 4 + 1}" lines="{100 + 30 * i} {160 + 30 * i}"/></article>')


def on_photo(i, title, *points):
    top = 30 + 4 * i
    return "210 297", (f'<photo at="20 20 170 95" of="{PHOTOS[i]}"/>' +
                       text(f"30 {top} 120", title, f"color:white;font-size:{22 + i}pt;font-weight:bold") +
                       text(f"30 {top + 24} 100", points[0] + ".", "color:white;font-size:13pt", free="yes") +
                       f'<article at="20 124 170 140" columns="2" gutter="7"><take from="news-{i + 21}" lines="1 9"/></article>' +
                       text("20 280 170", f"{points[1]} | {i + 30}", "font-size:9pt", free="yes"))


def cover(i, title, *points):
    ground = f'<box at="0 0 210 297" style="background:{SHADES[i]}"/>' if i % 2 else ""
    color = ";color:white" * (i % 2)
    return "210 297", (ground + text("20 30 170", title, f"font-size:{34 + i}pt;font-weight:bold;line-height:1.1{color}") +
                       text("20 78 170", points[0], f"font-size:17pt{color}") +
                       f'<photo at="20 100 170 110" of="{PHOTOS[-1 - i]}"/>' +
                       text("20 225 100", points[2], f"font-size:13pt{color}") +
                       text("20 270 170", f"Harbour Press, {2001 + i}", f"font-size:11pt;text-align:center{color}"))
