"""The pages in magazine.xml, everyday.xml and designed.xml, and the text of what they say in HTML.

All places are in millimetres; `at` is left, top, width and, where the text does not decide it, height:

    <text at="">               words, in HTML; with pad="" in a box of their background and border
    <photo at="" of="">        a photograph; below it stands what it holds as <caption>
    <box at="">                a rule or an empty box
    <article at="" columns="" gutter="">    a story that runs through columns and around all that is an obstacle
    <take from="" lines="">    in an article: these paragraphs of a source; with head="yes" the first is a headline
    <rest/>                    in an article: what did not fit into the last one
    <rows columns="">          a table: a line for each row, | between the cells, the widths of the columns;
                               an indented line goes on with the last
    <document file="" page=""> a page that others have set

free="yes" marks what a reader may take up at any moment: captions, quotations, notes, advertisements. obstacle="yes" keeps
articles away. held="yes": nothing is tuned on this page.
"""
import html
import re
from xml.etree import ElementTree


def pages(file):
    text = re.sub(r"<rows(.*?)>\n(.*?)\n</rows>", table, file.read_text(), flags=re.S)
    return list(ElementTree.fromstring(text))


def table(rows):
    given, lines = dict(re.findall(r'(\w+)="(.*?)"', rows[1])), re.sub(r"\n {4}", " ", rows[2]).split("\n")
    widths, style = given.get("columns", "").split(), given.get("style", "")
    if widths:
        style += f";width:{sum(map(float, widths))}mm;table-layout:fixed"
    found = "".join(f'<col style="width:{width}mm"/>' for width in widths)
    for i, line in enumerate(lines):
        cell = "th" if "head" in given and not i else "td"
        found += "<tr>" + "".join(f"<{cell}>{text.strip()}</{cell}>" for text in line.split("|")) + "</tr>"
    return f'<table style="{style}">{found}</table>'


def inner(element):
    """What an element holds, as HTML."""
    parts = [html.escape(element.text or "", quote=False)]
    return "".join(parts + [ElementTree.tostring(child, "unicode", method="html") for child in element]).strip()


def plain(markup):
    """The text of a piece of HTML: a line for each block and row, spaces between cells, signs before items."""
    markup = re.sub(r"<pre>.*?</pre>", lambda lines: lines[0].replace("\n", "<br>"), markup, flags=re.S)
    markup = re.sub(r"<ol.*?</ol>", numbered, re.sub(r"\s+", " ", markup)).replace("<li>", "• ")
    markup = re.sub(r"</(p|h\d|li|div|tr|table)>|<br>", "\n", re.sub(r"</t[dh]>", " ", markup))
    text = html.unescape(re.sub(r"<[^>]*>", "", markup))
    return "\n".join(line.strip() for line in text.split("\n") if line.strip())


def numbered(items):
    first, *others = items[0].split("<li>")
    return first + "".join(f"{number}. {item}" for number, item in enumerate(others, 1))


def paragraph(kind, text):
    text = html.escape(text, quote=False)
    if "\t" in text:  # the headword of an entry
        text = "<b>" + text.replace("\t", "</b> ")
    if "drop" in kind:
        letters = 2 if text[0] == "“" else 1
        text = f"<span class=cap>{text[:letters]}</span>{text[letters:]}"
    return f'<p class="{kind}">{text}</p>'
