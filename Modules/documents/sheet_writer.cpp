// Spreadsheets in XML, as spreadsheet programs have exchanged them since 2003.
//
// A cell is a number when it looks like one in the document's language, and shows as many decimals as the page does.
// Numbers with leading zeros are names of things, and so are those with more digits than a spreadsheet keeps.

#include <algorithm>
#include <map>

#include "writers.h"
#include "xml_text.h"

namespace {

constexpr const char *HEAD = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                             "<?mso-application progid=\"Excel.Sheet\"?>\n"
                             "<Workbook xmlns=\"urn:schemas-microsoft-com:office:spreadsheet\""
                             " xmlns:ss=\"urn:schemas-microsoft-com:office:spreadsheet\">\n"
                             "<Styles>\n<Style ss:ID=\"Default\"/>\n";

struct Number {
    bool valid = false, grouped = false;
    int decimals = 0;
    std::string value; // with a point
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
        write_columns(rows);
        for (const auto &row : rows) {
            sheets_ += "<Row>";
            for (const SheetCell &cell : row)
                write_cell(cell);
            sheets_ += "</Row>\n";
        }
        sheets_ += "</Table></Worksheet>\n";
    }

    // As wide as the texts of tables; others run over their neighbours.
    void write_columns(const std::vector<std::vector<SheetCell>> &rows)
    {
        constexpr size_t NARROWEST = 8, WIDEST = 40; // characters
        constexpr size_t POINTS_PER_CHARACTER = 6;
        std::vector<size_t> widths;
        for (const auto &row : rows) {
            widths.resize(std::max(widths.size(), row.size()), NARROWEST);
            for (size_t i = 0; i < row.size(); ++i) {
                if (row[i].table)
                    widths[i] = std::clamp(row[i].text.size() + 1, widths[i], WIDEST);
            }
        }
        for (const size_t width : widths)
            sheets_ += "<Column ss:Width=\"" + std::to_string(width * POINTS_PER_CHARACTER) + "\"/>";
        sheets_ += '\n';
    }

    // The name of the style with this look.
    std::string style_of(const SheetCell &cell, const Number &number)
    {
        static constexpr const char *ALIGNMENTS[] = {"Left", "Right", "Center", "Left"};
        const char *const alignment = number.valid ? "Right" : ALIGNMENTS[std::clamp(cell.alignment, 0, 3)];
        std::string format = number.valid ? number.grouped ? "#,##0" : "0" : "@";
        if (number.decimals)
            format += "." + std::string(size_t(number.decimals), '0');
        std::string font = cell.bold ? " ss:Bold=\"1\"" : "";
        if (cell.color)
            font += " ss:Color=\"" + color_name(cell.color) + "\"";
        const std::string look = std::string("<Alignment ss:Horizontal=\"") + alignment + "\"/>" +
                                 (font.empty() ? "" : "<Font" + font + "/>") + "<NumberFormat ss:Format=\"" + format +
                                 "\"/>";
        const auto [known, isNew] = known_.emplace(look, "s" + std::to_string(known_.size()));
        if (isNew)
            styles_ += "<Style ss:ID=\"" + known->second + "\">" + look + "</Style>\n";
        return known->second;
    }

    void write_cell(const SheetCell &cell)
    {
        if (cell.text.empty()) {
            sheets_ += "<Cell/>";
            return;
        }
        const Number number = parse_number(cell.text, decimalComma_);
        sheets_ += "<Cell ss:StyleID=\"" + style_of(cell, number) + "\"><Data ss:Type=\"" +
                   (number.valid ? "Number" : "String") + "\">" + (number.valid ? number.value : xml_text(cell.text)) +
                   "</Data></Cell>";
    }

    const Document &document_;
    const bool decimalComma_;
    std::map<std::string, std::string> known_; // names of styles by their looks
    std::string styles_, sheets_;
};

} // namespace

std::string write_sheets(const Document &document) { return SheetWriter(document).write(); }
