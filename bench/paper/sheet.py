"""A sheet of paper, set as a layout program sets it, that knows its own text in reading order."""
import weasyprint
from weasyprint.text.fonts import FontConfiguration

from .flow import MM, filled, frames
from .markup import inner, plain
from .prose import paragraphs

BASE = """
@page{margin:0;size:%smm %smm}
body,p,h1,h2,h3,ul,ol,table{margin:0;padding:0;font-weight:inherit;font-size:inherit}
table{border-collapse:collapse}
.flow p{text-align:justify;text-indent:1em;hyphens:auto;hyphenate-character:'-';orphans:1;widows:1}
.flow .first,.flow .rest,.flow .sub,.flow .head,.flow .by{text-indent:0}
.flow .cut{text-align-last:justify}
.flow .sub,.flow .head{font-weight:bold;text-align:left;hyphens:none;margin-top:.5em}
.flow .head{font-size:1.35em;line-height:1.1;margin:.7em 0 .25em}
.flow .by{font-style:italic;text-align:left}
.cap{float:left;line-height:.8;padding:.06em .08em 0 0}
.line{display:inline-block;border-bottom:.6pt solid}
.tick{display:inline-block;width:2.6mm;height:2.6mm;border:.7pt solid;margin-right:1.5mm}
.ticked{background:linear-gradient(45deg,transparent 42%%,#000 42%%,#000 58%%,transparent 58%%),
  linear-gradient(-45deg,transparent 42%%,#000 42%%,#000 58%%,transparent 58%%)}
"""


class Sheet:
    def __init__(self, page, sources):
        self.sources, self.css, self.fonts = sources, " ".join(page.get("css", "").split()), FontConfiguration()
        self.size = tuple(map(float, page.get("size", "210 297").split()))
        self.language = page.get("lang", "en")
        self.html, self.pieces, self.obstacles, self.rest = [], [], [], []
        for element in page:
            getattr(self, element.tag)(element, *map(float, element.get("at").split()))

    def write(self, name):
        """NAME.pdf, NAME.txt with its text, and NAME.free with the pieces that may be read at any moment."""
        self.laid_out("".join(self.html), *self.size).write_pdf(f"{name}.pdf")
        name.with_suffix(".txt").write_text("\n\n".join(text for text, _ in self.pieces) + "\n")
        if free := [text for text, free in self.pieces if free]:
            name.with_suffix(".free").write_text("\n¶\n".join(free) + "\n")

    def laid_out(self, markup, width, height=3000):
        styles = [weasyprint.CSS(string=BASE % (width, height) + self.css, font_config=self.fonts)]
        page = weasyprint.HTML(string=f"<html lang={self.language}><body>{markup}</body></html>", base_url="/")
        return page.render(stylesheets=styles, font_config=self.fonts)

    def add(self, x, y, width, height, markup="", style="", kind=""):
        size = f"height:{height}mm;box-sizing:border-box;" if height else ""
        self.html.append(f'<div class="{kind}" style="position:absolute;left:{x}mm;top:{y}mm;width:{width}mm;{size}{style}">'
                         f"{markup}</div>")

    def text(self, element, x, y, width):
        """Sets words; returns where they end."""
        markup, style, pad = inner(element), element.get("style", ""), float(element.get("pad", 0))
        page = self.laid_out(f'<div id="m" class="{element.tag}" style="{style}">{markup}</div>', width - 2 * pad).pages[0]
        block = next(box for box in page._page_box.descendants() if box.element is not None and box.element.get("id") == "m")
        height = block.margin_height() / MM + 2 * pad
        if pad:
            frame = [part for part in style.split(";") if part.startswith(("background", "border"))]
            self.add(x, y, width, height, style=";".join(frame))
            style = ";".join(part for part in style.split(";") if part not in frame)
        self.add(x + pad, y + pad, width - 2 * pad, None, markup, style, element.tag)
        self.pieces.append((plain(markup), element.tag == "caption" or element.get("free")))
        self.keep_away(element, x, y, width, height)
        return y + height

    def keep_away(self, element, *place):
        if element.get("obstacle"):
            self.obstacles.append(place)

    def photo(self, element, x, y, width, height):
        file = self.sources.photo(element.get("of"))
        self.add(x, y, width, height, style=f"background:url('{file.as_uri()}') center;background-size:cover")
        bottom = y + height
        for caption in element:
            bottom = self.text(caption, x, bottom + 1.2, width)
        self.keep_away(element, x, y, width, bottom - y)

    def box(self, element, x, y, width, height):
        self.add(x, y, width, height, style=element.get("style", "background:#000"))
        self.keep_away(element, x, y, width, height)

    def article(self, element, x, y, width, height):
        columns, gutter, style = int(element.get("columns", 1)), float(element.get("gutter", 0)), element.get("style", "")
        each, story, read = (width - gutter * (columns - 1)) / columns, self.story(element), []
        for left in (x + i * (each + gutter) for i in range(columns)):
            if element.get("rules") and left > x:
                self.add(left - gutter / 2, y, 0.15, height, style="background:#000")
            for top, size, beside in frames(self.obstacles, left, y, each, height):
                if story:
                    markup, text, story = filled(self, each, size, beside, story, style)
                    self.add(left, top, each, size, markup, style, "flow")
                    read.append(text)
        self.rest = story
        self.pieces.append(("\n".join(read), element.get("free")))

    def story(self, element):
        """(kind, text) of all paragraphs."""
        found = []
        for part in element:
            kind, texts = part.get("class", ""), [" ".join((part.text or "").split()).replace(" | ", "\t")]
            if part.tag == "take":
                first, last = map(int, part.get("lines").split())
                texts = paragraphs(self.sources.files, part.get("from"))[first:last + 1]
            if part.get("head"):
                found.append(("head", texts.pop(0)))
            begins = not found or found[-1][0] in ("head", "sub")
            given = self.rest if part.tag == "rest" else [(kind, text) for text in texts]
            found += [(given[0][0] or "first" * begins, given[0][1])] + given[1:]
        if element.get("drop"):
            found[0] = "first drop", found[0][1]
        return found * int(element.get("times", 1))
