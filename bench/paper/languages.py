"""Everyday paper in many languages: of each a letter, an article in two columns, a price list and a page of prose.

languages.txt holds their words. A language begins with "# name code model", the model being its name in the open engine;
then come the letter (the address, place and date, the salutation, two paragraphs, the closing, the name) and three texts
that begin with "== title". Words of the article are divided where the package hyphen-CODE is installed.
"""
import html
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path
from statistics import fmean
from xml.etree import ElementTree

from .reading import PROCESSES, read
from .score import score

TEXTS = Path(__file__).with_suffix(".txt")
KINDS = "letter", "columns", "prices", "prose"
FONTS = "Liberation Serif", "Carlito", "Liberation Sans", "Gentium Plus"
CSS = "body{{font:11pt/1.35 '{}'}} .text p{{margin-bottom:9pt}} td{{padding:1.5mm 0}} td+td{{text-align:right}}"
HEADING = '<text at="25 22 160" style="font-size:1.5em">{}</text>'


def pages():
    """Of every language one page is held back, each time of another kind."""
    for number, text in enumerate(TEXTS.read_text().split("\n# ")):
        (name, code, _), parts = text.strip("# \n").split("\n", 1)[0].split(), text.split("\n== ")
        for i, (kind, part) in enumerate(zip(KINDS, parts)):
            lines = html.escape(part, quote=False).strip().split("\n")[kind == "letter":]
            inner = {"letter": letter, "columns": columns, "prices": prices, "prose": prose}[kind](lines)
            font = FONTS[(number + i) % len(FONTS)]
            page = ElementTree.fromstring(f"<page>{inner}</page>")
            page.attrib.update(name=f"{name}-{kind}", kind=name, lang=code, scan="300" if i % 2 else "200",
                               css=CSS.format(font),
                               **({"held": "yes"} if (number + i) % 4 == 0 else {}))
            yield page


def letter(lines):
    address, date, *body = lines
    return (f'<text at="25 30 70">{address.replace(", ", "<br/>")}</text>'
            f'<text at="25 70 160" style="text-align:right">{date}</text><text at="25 85 160">{paragraphs(body)}</text>')


def columns(lines):
    story = "".join(f"<p>{line}</p>" for line in lines[1:])
    return HEADING.format(lines[0]) + f'<article at="25 35 130 50" columns="2" gutter="7">{story}</article>'


def prices(lines):
    rows = "".join("<tr>" + "".join(f"<td>{cell}</td>" for cell in line.split(" | ")) + "</tr>" for line in lines[1:])
    return HEADING.format(lines[0]) + f'<text at="25 40 130"><table style="width:130mm">{rows}</table></text>'


def prose(lines):
    return HEADING.format(lines[0]) + f'<text at="25 40 150">{paragraphs(lines[1:])}</text>'


def paragraphs(lines):
    return "".join(f"<p>{line}</p>" for line in lines)


def measure(folder, program, pages):
    """For every language its name and the shares of characters that are right, here and in the open engine: alone, with
    English, and with English and a third language."""
    models = dict(line.split()[1::2] for line in TEXTS.read_text().split("\n") if line.startswith("# "))
    with ProcessPoolExecutor(PROCESSES) as pool:
        for name in models:
            own = [page for page in pages if f"/{name}-" in page]
            third = "german" if name in ("french", "english") else "french"
            cases = [(which, tuple(dict.fromkeys(names))) for names in ([name], [name, "english"], [name, "english", third])
                     for which in (program, "open")]
            jobs = [(folder, which, names, page, pages[page], models) for which, names in cases for page in own]
            shares = list(pool.map(share, jobs))
            yield name, [fmean(shares[i:i + len(own)]) for i in range(0, len(shares), len(own))]


def share(job):
    folder, program, names, page, image, models = job
    text = folder / "texts" / program.strip("/").replace("/", "-") / page / f"{'-'.join(names)}.txt"
    if program != "open" or not text.exists():  # the open engine's stay as they are
        read(program, image, text, [models[name] for name in names] if program == "open" else names)
    return score(image, text)
