// Spreadsheets in XML, as spreadsheet programs have exchanged them since 2003.
//
// A cell is a number when it looks like one in the document's language, and shows as many decimals as the page does. An
// amount may have its currency beside it, and in a table brackets or a minus behind it where it is negative.
// Numbers with leading zeros are names of things, and so are those with more digits than a spreadsheet keeps. Paragraphs wrap
// within the width of a sheet of paper.

#include <algorithm>
#include <map>

#include "measures/line_breaks.h"
#include "writers.h"
#include "xml_text.h"

namespace {

constexpr const char *HEAD = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                             "<?mso-application progid=\"Excel.Sheet\"?>\n"
                             "<Workbook xmlns=\"urn:schemas-microsoft-com:office:spreadsheet\""
                             " xmlns:ss=\"urn:schemas-microsoft-com:office:spreadsheet\">\n"
                             "<Styles>\n<Style ss:ID=\"Default\"/>\n";
constexpr int FONT_SIZE = 10, LINE_HEIGHT = 13, HIGHEST_ROW = 409; // points

struct Number {
    bool valid = false, grouped = false;
    int decimals = 0;
    std::string value;                            // with a point
    std::string before{}, behind{};               // its currency and spaces, as they are printed
    bool inBrackets = false, minusBehind = false; // as negative ones are
};

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// "-1,234.50" in English, "-1.234,50" in most other languages.
Number parse_number(const std::string &text, bool decimalComma)
{
    constexpr size_t MOST_DIGITS = 15, GROUP = 3;
    const char point = decimalComma ? ',' : '.', separator = decimalComma ? '.' : ',';
    Number number;
    size_t at = text.starts_with('-') || text.starts_with('+');
    number.value = text.starts_with('-') ? "-" : "";
    const size_t end = std::min(text.find(point), text.size());
    size_t digits = 0, inGroup = 0;
    for (; at < end; ++at) {
        if (text[at] == separator) {
            if (inGroup == 0 || inGroup > GROUP || (number.grouped && inGroup != GROUP))
                return {};
            number.grouped = true;
            inGroup = 0;
        } else if (is_digit(text[at])) {
            number.value += text[at];
            ++digits;
            ++inGroup;
        } else {
            return {};
        }
    }
    const size_t first = number.value.find_first_of("0123456789");
    if (digits == 0 || (number.grouped && inGroup != GROUP) || (digits > 1 && number.value[first] == '0'))
        return {};
    if (end < text.size()) {
        number.value += '.';
        for (at = end + 1; at < text.size(); ++at, ++digits, ++number.decimals) {
            if (!is_digit(text[at]))
                return {};
            number.value += text[at];
        }
        if (number.decimals == 0)
            return {};
    }
    number.valid = digits <= MOST_DIGITS;
    return number;
}

// Takes a sign from the beginning or end of an amount, with the space between them.
std::string take_sign(std::string &text, bool atEnd)
{
    for (const std::string_view sign : {"\u00A3", "\u20AC", "$", "\u00A5", "%"}) {
        if (!(atEnd ? text.ends_with(sign) : text.starts_with(sign) && sign != "%"))
            continue;
        const size_t place = atEnd ? text.find_last_not_of(' ', text.size() - sign.size() - 1) + 1 : 0,
                     end = atEnd ? text.size() : std::min(text.find_first_not_of(' ', sign.size()), text.size());
        const std::string taken = text.substr(place, end - place);
        text.erase(place, taken.size());
        return taken;
    }
    return "";
}

// "-£1.50", "1,50 €", "7.5%", and in a table "(1,234)" and "12.00-".
Number parse_amount(std::string text, bool decimalComma, bool inTable)
{
    for (const std::string_view minus : {"\u2212", "\u2013"}) {
        if (text.starts_with(minus))
            text.replace(0, minus.size(), "-");
    }
    const bool inBrackets = inTable && text.starts_with('(') && text.ends_with(')'),
               minusBehind = inTable && text.size() > 1 && text.ends_with('-'), minusBefore = text.starts_with('-');
    text.erase(0, inBrackets || minusBefore);
    text.resize(text.size() - (inBrackets || minusBehind));
    const std::string before = take_sign(text, false), behind = take_sign(text, true);
    const bool negative = inBrackets || minusBehind || minusBefore;
    Number number = parse_number(text, decimalComma);
    if (!number.valid || (negative && (!is_digit(text.front()) || (minusBefore && minusBehind))))
        return {};
    if (negative)
        number.value.insert(0, "-");
    if (behind.ends_with('%'))
        number.value += "e-2";
    number.before = before;
    number.behind = behind;
    number.inBrackets = inBrackets;
    number.minusBehind = minusBehind;
    return number;
}

// As spreadsheets want it told; behind a semicolon how negative numbers look.
std::string format_of(const Number &number)
{
    const auto literal = [](const std::string &text) {
        return text.empty() || text == "%" ? text : text.ends_with('%') ? "\" \"%" : '"' + text + '"';
    };
    std::string format = number.grouped ? "#,##0" : "0";
    if (number.decimals)
        format += "." + std::string(size_t(number.decimals), '0');
    format = literal(number.before) + format + literal(number.behind);
    return number.inBrackets ? format + ";(" + format + ")" : number.minusBehind ? format + ";" + format + "-" : format;
}

bool writes_decimal_comma(uint32_t lcid)
{
    constexpr uint32_t PRIMARY = 0x3FF;
    constexpr uint32_t WITH_POINT[] = {0, 0x04, 0x09, 0x0D, 0x11, 0x12, 0x1E}; // unknown, Chinese, English, Hebrew, ...
    constexpr uint32_t MEXICAN = 0x80A, SWISS_GERMAN = 0x807;
    return std::find(std::begin(WITH_POINT), std::end(WITH_POINT), lcid & PRIMARY) == std::end(WITH_POINT) &&
           lcid != MEXICAN && lcid != SWISS_GERMAN;
}

class SheetWriter {
public:
    explicit SheetWriter(const Document &document)
        : document_(document), decimalComma_(writes_decimal_comma(document.language))
    {
    }

    std::string write()
    {
        size_t number = 0;
        if (document_.pageBreaks) {
            for (const TextPage &page : document_.pages)
                write_sheet("Page " + std::to_string(++number), rows_of(page));
        } else {
            std::vector<std::vector<SheetCell>> all;
            for (const TextPage &page : document_.pages) {
                auto rows = rows_of(page);
                std::move(rows.begin(), rows.end(), std::back_inserter(all));
            }
            write_sheet("Document", all);
        }
        return HEAD + styles_ + "</Styles>\n" + sheets_ + "</Workbook>\n";
    }

private:
    void write_sheet(const std::string &name, const std::vector<std::vector<SheetCell>> &rows)
    {
        sheets_ += "<Worksheet ss:Name=\"" + name + "\"><Table>\n";
        const Width text = write_columns(rows);
        for (const auto &row : rows) {
            if (const int lines = row.size() == 1 && !row[0].table ? lines_of(row[0], text.points) : 1; lines > 1) {
                sheets_ += "<Row ss:Height=\"" + std::to_string(std::min(lines * LINE_HEIGHT, HIGHEST_ROW)) + "\">";
                write_cell(row[0], text.columns);
            } else {
                sheets_ += "<Row>";
                for (const SheetCell &cell : row)
                    write_cell(cell);
            }
            sheets_ += "</Row>\n";
        }
        sheets_ += "</Table></Worksheet>\n";
    }

    struct Width {
        size_t columns = 0;
        int points = 0;
    };

    static int lines_of(const SheetCell &cell, int points)
    {
        constexpr int TWIPS_PER_POINT = 20, SANS = 1;
        constexpr int WIDER = 106; // per cent: no two programs set a line equally wide
        TextParagraph paragraph;
        paragraph.runs = {{{.bold = cell.bold, .font = SANS}, cell.text}};
        return LineBreaks(paragraph, FONT_SIZE).lines(points * TWIPS_PER_POINT, 0, WIDER);
    }

    // As wide as the texts of tables. Returns those that paragraphs run over, where they fill a sheet of paper.
    Width write_columns(const std::vector<std::vector<SheetCell>> &rows)
    {
        constexpr size_t NARROWEST = 8, WIDEST = 40; // characters
        constexpr int POINTS_PER_CHARACTER = 6;
        constexpr int PAPER = 370; // points inside its margins; programs make columns a fifth wider
        std::vector<size_t> widths;
        for (const auto &row : rows) {
            for (size_t i = 0; i < row.size(); ++i) {
                if (!row[i].table)
                    continue;
                widths.resize(std::max(widths.size(), row.size()), NARROWEST);
                widths[i] = std::clamp(row[i].text.size() + 1, widths[i], WIDEST);
            }
        }
        Width text;
        const auto add = [&](int points) {
            sheets_ += "<Column ss:Width=\"" + std::to_string(points) + "\"/>";
            text.points += points;
            ++text.columns;
        };
        for (const size_t width : widths)
            add(int(width) * POINTS_PER_CHARACTER);
        if (PAPER - text.points >= int(NARROWEST) * POINTS_PER_CHARACTER)
            add(PAPER - text.points);
        while (text.points > PAPER)
            text.points -= int(widths[--text.columns]) * POINTS_PER_CHARACTER;
        sheets_ += '\n';
        return text;
    }

    // The name of the style with this look.
    std::string style_of(const SheetCell &cell, const Number &number, bool wraps)
    {
        static constexpr const char *ALIGNMENTS[] = {"Left", "Right", "Center", "Left"};
        const char *const alignment = number.valid ? "Right" : ALIGNMENTS[std::clamp(cell.alignment, 0, 3)];
        const std::string format = number.valid ? xml_text(format_of(number)) : "@";
        std::string font = cell.bold ? " ss:Bold=\"1\"" : "";
        if (cell.color)
            font += " ss:Color=\"" + color_name(cell.color) + "\"";
        const std::string look = std::string("<Alignment ss:Horizontal=\"") + alignment +
                                 (wraps ? "\" ss:Vertical=\"Top\" ss:WrapText=\"1\"/>" : "\"/>") +
                                 (font.empty() ? "" : "<Font" + font + "/>") + "<NumberFormat ss:Format=\"" + format +
                                 "\"/>";
        const auto [known, isNew] = known_.emplace(look, "s" + std::to_string(known_.size()));
        if (isNew)
            styles_ += "<Style ss:ID=\"" + known->second + "\">" + look + "</Style>\n";
        return known->second;
    }

    // Text that wraps runs over several columns.
    void write_cell(const SheetCell &cell, size_t columns = 0)
    {
        if (cell.text.empty()) {
            sheets_ += "<Cell/>";
            return;
        }
        const Number number = parse_amount(cell.text, decimalComma_, cell.table);
        sheets_ += "<Cell ss:StyleID=\"" + style_of(cell, number, columns > 0);
        if (columns > 1)
            sheets_ += "\" ss:MergeAcross=\"" + std::to_string(columns - 1);
        sheets_ += std::string("\"><Data ss:Type=\"") + (number.valid ? "Number" : "String") + "\">" +
                   (number.valid ? number.value : xml_text(cell.text)) + "</Data></Cell>";
    }

    const Document &document_;
    const bool decimalComma_;
    std::map<std::string, std::string> known_; // names of styles by their looks
    std::string styles_, sheets_;
};

} // namespace

std::string write_sheets(const Document &document) { return SheetWriter(document).write(); }
