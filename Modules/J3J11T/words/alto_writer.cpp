// Places are pixels of the scan that the file names, as it lies there. The looks stand before all pages, so the result file
// is read twice: for them, and for the words.

#include "alto_writer.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <optional>

#include "flow/hyphens.h"
#include "placed_words.h"
#include "rects.h"
#include "scan_places.h"
#include "utf8.h"
#include "xml_text.h"

namespace {

std::string utf8(const std::u16string &text)
{
    std::string bytes;
    for (const char16_t character : text)
        append_utf8(bytes, character);
    return bytes;
}

class AltoWriter {
public:
    AltoWriter(const char *resultFile, const OUTCHARACTER &characters, const Output &output)
        : resultFile_(resultFile), characters_(characters), output_(output)
    {
    }

    void write()
    {
        write_head();
        PlacedPages pages(resultFile_);
        for (PlacedPage page; pages.read(page);) {
            write_page(page);
            put_out(pages.percent());
        }
        xml_ += "  </Layout>\n</alto>\n";
        put_out(100);
    }

private:
    void put_out(int percent)
    {
        output_(xml_, percent);
        xml_.clear();
    }

    std::string look_of(const PlacedWord &word) const
    {
        const char *const font = characters_.FontNames[word.fontName];
        return "FONTFAMILY=\"" + xml_text(font ? font : "") + "\" FONTSIZE=\"" + std::to_string(word.size) + "\"";
    }

    void write_head()
    {
        std::string styles, file;
        PlacedPages pages(resultFile_);
        for (PlacedPage page; pages.read(page);) {
            file = file.empty() ? page.header.file : file;
            for (const PlacedWord &word : page.words) {
                const auto [style, isNew] = styles_.emplace(look_of(word), "TS" + std::to_string(styles_.size()));
                if (isNew)
                    styles += "    <TextStyle ID=\"" + style->second + "\" " + style->first + "/>\n";
            }
        }
        xml_ = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
               "<alto xmlns=\"http://www.loc.gov/standards/alto/ns-v3#\""
               " xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\""
               " xsi:schemaLocation=\"http://www.loc.gov/standards/alto/ns-v3#"
               " http://www.loc.gov/alto/v3/alto-3-0.xsd\">\n"
               "  <Description>\n    <MeasurementUnit>pixel</MeasurementUnit>\n"
               "    <sourceImageInformation><fileName>" +
               xml_text(file) +
               "</fileName></sourceImageInformation>\n"
               "    <OCRProcessing ID=\"OCR_0\"><ocrProcessingStep><processingSoftware>"
               "<softwareName>qvkit</softwareName>"
               "</processingSoftware></ocrProcessingStep></OCRProcessing>\n  </Description>\n";
        if (!styles.empty())
            xml_ += "  <Styles>\n" + styles + "  </Styles>\n";
        xml_ += "  <Layout>\n";
    }

    // An element with its number and place; the caller closes it.
    void begin(const char *indent, const char *element, const char *id, int number, const RECT &place)
    {
        xml_ += std::string(indent) + "<" + element;
        if (*id)
            xml_ += std::string(" ID=\"") + id + std::to_string(page_) + "_" + std::to_string(number) + "\"";
        xml_ += " HPOS=\"" + std::to_string(place.left) + "\" VPOS=\"" + std::to_string(place.top) + "\" WIDTH=\"" +
                std::to_string(place.right - place.left) + "\" HEIGHT=\"" + std::to_string(place.bottom - place.top) +
                "\"";
    }

    void write_page(const PlacedPage &page)
    {
        scan_.emplace(page.header);
        const SIZE size = scan_->size();
        ++page_;
        if (!hyphens_ || hyphens_->language() != page.header.language)
            hyphens_.emplace(page.header.language);
        xml_ += "    <Page ID=\"page_" + std::to_string(page_) + "\" PHYSICAL_IMG_NR=\"" + std::to_string(page_) +
                "\" WIDTH=\"" + std::to_string(size.cx) + "\" HEIGHT=\"" + std::to_string(size.cy) + "\">\n";
        begin("      ", "PrintSpace", "", 0, {0, 0, size.cx, size.cy});
        xml_ += ">\n";
        const auto &words = page.words;
        for (size_t first = 0, end; first < words.size(); first = end) {
            for (end = first; end < words.size() && words[end].zone == words[first].zone;)
                ++end;
            write_block(words, first, end);
        }
        int number = 0;
        for (const RECT &picture : page.pictures) {
            begin("        ", "Illustration", "picture_", ++number, (*scan_)(picture));
            xml_ += "/>\n";
        }
        xml_ += "      </PrintSpace>\n    </Page>\n";
    }

    RECT place_of(const std::vector<PlacedWord> &words, size_t first, size_t end) const
    {
        RECT place = (*scan_)(words[first].box);
        for (size_t i = first + 1; i < end; ++i)
            place = Bounds(place, (*scan_)(words[i].box));
        return place;
    }

    void write_block(const std::vector<PlacedWord> &words, size_t first, size_t end)
    {
        begin("        ", "TextBlock", "block_", words[first].zone, place_of(words, first, end));
        xml_ += ">\n";
        for (size_t line = first, next; line < end; line = next) {
            for (next = line; next < end && words[next].line == words[line].line;)
                ++next;
            begin("          ", "TextLine", "line_", words[line].line, place_of(words, line, next));
            xml_ += ">\n";
            for (size_t i = line; i < next; ++i) {
                if (i > line)
                    write_space(words[i - 1].box, words[i].box);
                write_word(words, i);
            }
            xml_ += "          </TextLine>\n";
        }
        xml_ += "        </TextBlock>\n";
    }

    void write_space(const RECT &before, const RECT &after)
    {
        const RECT space = (*scan_)({before.right, after.top, std::max(after.left, before.right), after.bottom});
        xml_ += "            <SP HPOS=\"" + std::to_string(space.left) + "\" VPOS=\"" + std::to_string(space.top) +
                "\" WIDTH=\"" + std::to_string(space.right - space.left) + "\"/>\n";
    }

    static std::u16string first_part(const PlacedWord &word) { return word.text.substr(0, word.text.size() - 1); }

    // With the hyphen where the word has one in the middle of a line too, as names do.
    std::string joined(const PlacedWord &word, const PlacedWord &next)
    {
        TextLine line, nextLine;
        line.end = first_part(word);
        line.last = word.last;
        nextLine.start = next.text;
        nextLine.first = next.first;
        return utf8(line.end + (hyphens_->belongs_to_word(line, nextLine) ? u"-" : u"") + next.text);
    }

    // The parts of a word that a line end divides both tell the whole word.
    void write_word(const std::vector<PlacedWord> &words, size_t i)
    {
        const PlacedWord &word = words[i];
        const auto isDivided = [&words](size_t at) {
            return at + 1 < words.size() && words[at].divided && words[at].text.size() > 1;
        };
        const bool divided = isDivided(i), goesOn = i > 0 && isDivided(i - 1);
        RECT box = word.box;
        if (divided) // without the hyphen
            box.right -= (box.right - box.left) / int(word.text.size());
        char sureness[16];
        std::snprintf(sureness, sizeof(sureness), "%d.%02d", int(word.sureness), int(word.sureness * 100) % 100);
        begin("            ", "String", "", 0, (*scan_)(box));
        xml_ += std::string(" WC=\"") + sureness + "\" STYLEREFS=\"" + styles_[look_of(word)] + "\"" + style_of(word);
        if (divided)
            xml_ += " SUBS_TYPE=\"HypPart1\" SUBS_CONTENT=\"" + xml_text(joined(word, words[i + 1])) + "\"";
        else if (goesOn)
            xml_ += " SUBS_TYPE=\"HypPart2\" SUBS_CONTENT=\"" + xml_text(joined(words[i - 1], word)) + "\"";
        xml_ += " CONTENT=\"" + xml_text(utf8(divided ? first_part(word) : word.text)) + "\"/>\n";
        if (divided) {
            const RECT hyphen = (*scan_)({box.right, box.top, word.box.right, box.bottom});
            xml_ += "            <HYP HPOS=\"" + std::to_string(hyphen.left) + "\" VPOS=\"" +
                    std::to_string(hyphen.top) + "\" WIDTH=\"" + std::to_string(hyphen.right - hyphen.left) +
                    "\" CONTENT=\"-\"/>\n";
        }
    }

    static std::string style_of(const PlacedWord &word)
    {
        std::string style;
        for (const auto &[on, name] :
             {std::pair{word.bold, "bold"}, {word.italic, "italics"}, {word.underlined, "underline"}}) {
            if (on)
                style += (style.empty() ? "" : " ") + std::string(name);
        }
        return style.empty() ? "" : " STYLE=\"" + style + "\"";
    }

    const char *const resultFile_;
    const OUTCHARACTER &characters_;
    const Output &output_;
    std::map<std::string, std::string> styles_; // their names, by what they say
    std::string xml_;
    std::optional<Hyphens> hyphens_; // of the page's language
    std::optional<ScanPlaces> scan_; // of the page
    int page_ = 0;
};

} // namespace

void write_alto(const char *resultFile, const OUTCHARACTER &characters, const Output &output)
{
    AltoWriter(resultFile, characters, output).write();
}
