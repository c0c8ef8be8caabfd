/*
 * Works out how a zone is to be read, first from the host's settings and then from a parameter
 * file laid over them. The second step needs the result of the first, because it takes from the
 * partial minimum whether check digits were wanted. Values are read as text, cut to 31 characters
 * and then parsed. A missing key leaves its field alone, while a number out of range is replaced
 * by a fixed fallback.
 */
#include "OCRMGR/engines/barcode2d_parameters.h"

#include <algorithm>
#include <cstdio>

#include "Base/ini_file.h"
#include "Platform/ascii.h"

namespace {

constexpr size_t LONGEST_VALUE = 31;

std::optional<int> within(const std::string &text, int least, int most)
{
    const char *rest = text.c_str();
    int number = 0;
    if (ascii::take_int(rest, number) && number >= least && number <= most)
        return number;
    return {};
}

class Section {
public:
    explicit Section(const std::string &file) { file_.load(file); }

    std::optional<std::string> text(const char *key) const
    {
        std::optional<std::string> value = file_.value("Parameters", key);
        if (value)
            value->resize(std::min(value->size(), LONGEST_VALUE));
        return value;
    }
    // What lies outside gives `otherwise`.
    void number(const char *key, int least, int most, int otherwise, int &out) const
    {
        // The fallback replaces the usual value too: a quality of 12 gives 7, even if the host's
        // settings had led to 1.
        if (const auto value = text(key))
            out = within(*value, least, most).value_or(otherwise);
    }
    void size(const char *key, double &out) const
    {
        if (const auto value = text(key)) {
            const char *rest = value->c_str();
            float read = 0;
            // Text that is no number, or not above zero, gives 0, which is also the value without
            // a file.
            out = ascii::take_float(rest, read) && read > 0 ? double(read) : 0;
        }
    }

private:
    IniFile file_;
};

} // namespace

Barcode2dParameters usual_barcode2d_parameters(bool checkDigits, uint32_t tradeoff, bool faxed)
{
    Barcode2dParameters parameters;
    parameters.options = checkDigits ? "C" : "";
    // A fax takes the most thorough reading, whatever the tradeoff says.
    parameters.quality = faxed ? 1 : tradeoff == TRADEOFF_FAST ? 10 : tradeoff == TRADEOFF_BALANCED ? 7 : 1;
    parameters.fewestPartial = checkDigits;
    return parameters;
}

void read_barcode2d_parameters(const std::string &file, Barcode2dParameters &parameters)
{
    constexpr int MANY = 1 << 20;
    const Section section(file);
    // Must be noted now, since the key for the partial minimum may overwrite the field below.
    const bool checkDigits = parameters.fewestPartial > 0;
    if (const auto value = section.text("CheckSum"))
        parameters.options = ascii::same(*value, "YES") ? "C" : "";
    // Appends, so it has to follow the check sum, which replaces the whole text. "YES" and a
    // filter of 2 give "CF=2"; a filter of 9 gives "CF=0".
    if (const auto value = section.text("Filtering"))
        parameters.options += "F=" + (within(*value, 0, 4) ? *value : "0");
    section.number("Quality", 1, 10, 7, parameters.quality);
    section.size("SpecSizeWidth", parameters.width);
    section.size("SpecSizeHeight", parameters.height);
    section.number("Orientation", 0, 5, 5, parameters.orientation);
    // Filled apart from the parameters, so that "1,2", which lacks a number, leaves no half-set
    // order.
    std::array<int, 3> order{};
    if (const auto value = section.text("SearchOrder");
        value && std::sscanf(value->c_str(), "%d,%d,%d", &order[0], &order[1], &order[2]) == 3)
        parameters.searchOrder = order;
    section.number("MaxBarsToRead", 0, MANY, 10, parameters.most);
    section.number("MinNumberOfCharsPerBar", 0, MANY, 4, parameters.fewestCharacters);
    section.number("MinNumberOfCharsPartial", 0, MANY, 0, parameters.fewestPartial);
    if (checkDigits && parameters.fewestPartial == 0)
        parameters.fewestPartial = 1;
    if (const auto value = section.text("FixSymbolLength"))
        parameters.fixedLength = *value == "1";
}
