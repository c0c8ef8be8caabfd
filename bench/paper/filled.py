"""Fills business papers whose templates have <%name%>, <%if name%> ... <%end name%> and <%foreach name%> ... <%end name%>."""
import html
import re

from .beside import Writer

PART = re.compile(r"<%(if|foreach) ([^%]*?)%>((?:(?!<%(?:if|foreach) ).)*?)<%end \2%>", re.DOTALL)
SINGLE = "tax", "payment"  # loops of one line
MAKERS = [(re.compile(pattern), maker) for pattern, maker in [
    (r"date|^period", lambda writer: f"{writer.chance.randint(1, 28)}.{writer.chance.randint(1, 12)}.2026"),
    (r"number|id$|iban|bic|accno", lambda writer: str(writer.chance.randint(100, 99999))),
    (r"phone|fax|tel$", lambda writer: f"01{writer.chance.randint(200, 989)} {writer.chance.randint(100000, 999999)}"),
    (r"total|price|amount|payment$|paid|tax$|base|_period|due|^c\d+$",
     lambda writer: f"{writer.chance.randint(300, 480000) / 100:,.2f}"),
    (r"qty|rate$|discount|terms|decimal|^ship$", lambda writer: str(writer.chance.randint(1, 30))),
    (r"notes|memo", lambda writer: writer.words(12, 40) + "."),
    (r"address|addr", lambda writer: f"{writer.chance.randint(1, 200)} {writer.name()}"),
    (r"description|account", lambda writer: writer.words(1, 5)),
    (r"", Writer.name)]]


def fill(file, seed, vocabulary):
    """The paper beside its template, in UTF-8."""
    writer = Writer(seed, vocabulary)
    text = re.sub(r"<%include ([^%]*)%>", lambda found: read(file.with_name(found[1].strip())), read(file))

    def part(found):
        sort, name, inner = found.groups()
        if sort == "if":
            return inner if writer.chance.random() < 0.8 and not name.startswith("not ") else ""
        return values(inner) if name in SINGLE else "".join(values(inner) for _ in range(writer.chance.randint(3, 9)))

    def values(inner):
        return re.sub(r"<%(\w+)%>", value, inner)

    def value(found):
        return html.escape(next(maker for pattern, maker in MAKERS if pattern.search(found[1]))(writer))

    while PART.search(text):
        text = PART.sub(part, text)
    target = file.with_name(f"{file.stem}.filled.html")
    target.write_text('<!doctype html><meta charset="utf-8">' + re.sub(r"<%[^%]*%>", "", values(text)))
    return target


def read(file):
    if not file.exists():
        return ""
    try:
        return file.read_text()
    except UnicodeDecodeError:
        return file.read_text("latin-1")
