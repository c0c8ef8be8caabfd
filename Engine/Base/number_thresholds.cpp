// Parameters with one number: integers with symbols or ranges, and floats.

#include <algorithm>
#include <climits>
#include <cmath>

#include "Base/value_text.h"

using namespace value_text;

namespace {

constexpr std::string_view SEPARATORS = " \t\n:", LIST_SEPARATORS = " \t\n,", SYMBOL_ENDS = " \t\n=,:";
constexpr std::string_view INT_OPERATORS = "+-*/%|^&<>", FLOAT_OPERATORS = "+-*/";

// One step of an expression; false for a zero divisor.
bool apply(char operation, int &value, int operand)
{
    const auto bits = unsigned(value), other = unsigned(operand);
    switch (operation) {
    case '+': value = int(bits + other); return true;
    case '-': value = int(bits - other); return true;
    case '*': value = int(bits * other); return true;
    case '|': value |= operand; return true;
    case '^': value ^= operand; return true;
    case '&': value &= operand; return true;
    case '<': value = int(bits << (other & 31)); return true;
    case '>': value >>= other & 31; return true;
    }
    if (operand == 0)
        return false;
    const int64_t wide = value; // the smallest number divided by -1 does not fit
    value = int(operation == '/' ? wide / operand : wide % operand);
    return true;
}

bool apply(char operation, float &value, float operand)
{
    switch (operation) {
    case '+': value += operand; return true;
    case '-': value -= operand; return true;
    case '*': value *= operand; return true;
    }
    if (operand == 0)
        return false;
    value /= operand;
    return true;
}

// Evaluates operands from left to right; a missing operator repeats the one before.
template <class Number, class Operand>
bool evaluate(const char *text, std::string_view operators, char operation, const Operand &operand, Number &result)
{
    result = 0;
    for (text = skip(text, BLANKS); *text; text = skip(text, BLANKS)) {
        if (one_of(*text, operators))
            operation = *text++;
        text = skip(text, BLANKS);
        Number value = 0;
        if (!operand(text, value) || !apply(operation, result, value))
            return false;
    }
    return true;
}

} // namespace

INT_THRESHOLD::INT_THRESHOLD(const char *name, int value, const char *comment, const char *type)
    : THRESHOLD(name, comment, type), value_(value), default_(value)
{
    parse_type();
    update();
}

int INT_THRESHOLD::operator=(int value)
{
    value_ = value;
    update();
    return value_;
}

bool INT_THRESHOLD::are_bits()
{
    parse_type();
    return kind_ == Bits;
}

void INT_THRESHOLD::parse_type()
{
    while (const char *text = type_to_parse()) {
        for (text = skip(text, SEPARATORS); *text; text = skip(text, SEPARATORS)) {
            const bool open = kind_ == Plain;
            if (take_keyword(text, "unsigned")) {
                unsigned_ = true;
            } else if (open && take_keyword(text, "bits")) {
                unsigned_ = true;
                kind_ = Bits;
                if (!parse_symbols(text, Bits))
                    return;
            } else if (open && take_keyword(text, "enum")) {
                kind_ = Enumeration;
                if (!parse_symbols(text, Enumeration))
                    return;
            } else if (open && take_keyword(text, "range")) {
                kind_ = Ranges;
                if (!parse_ranges(text))
                    return;
            } else {
                use_type(text);
                take_word(text, SEPARATORS);
            }
        }
    }
}

// "A, B = 4, C = b5" behind a colon. False, without any symbol, when an entry is malformed.
bool INT_THRESHOLD::parse_symbols(const char *&text, Kind kind)
{
    const char *at = skip(text, BLANKS);
    if (*at != ':')
        return true;
    int next = kind == Bits ? 1 : 0;
    for (at = skip(at + 1, LIST_SEPARATORS); *at && *at != ':'; at = skip(at, LIST_SEPARATORS)) {
        Symbol symbol{std::string(take_word(at, SYMBOL_ENDS)), next};
        if (const char *equals = skip(at, BLANKS); *equals == '=') {
            at = skip(equals + 1, BLANKS);
            unsigned number = 0;
            const bool bit = kind == Bits && (*at == 'b' || *at == 'B');
            if (bit)
                ++at;
            if (kind == Bits ? !take_unsigned(at, number) : !take_int(at, symbol.value)) {
                symbols_.clear();
                return false;
            }
            if (kind == Bits)
                symbol.value = int(bit ? 1u << (number & 31) : number);
        }
        next = kind == Enumeration ? int(unsigned(symbol.value) + 1)
               : symbol.value      ? int(unsigned(symbol.value) * 2)
                                   : 1;
        const auto place = kind == Enumeration ? symbols_.end()
                                               : std::upper_bound(symbols_.begin(), symbols_.end(), symbol,
                                                                  [](const Symbol &a, const Symbol &b) {
                                                                      return unsigned(a.value) < unsigned(b.value);
                                                                  });
        symbols_.insert(place, symbol);
    }
    text = at;
    return true;
}

bool INT_THRESHOLD::parse_ranges(const char *&text)
{
    const char *at = skip(text, BLANKS);
    if (*at != ':')
        return true;
    for (at = skip(at + 1, LIST_SEPARATORS); *at && *at != ':'; at = skip(at, LIST_SEPARATORS)) {
        Range range{};
        if (!take_int(at, range.low) || !(at = skip(at, " \t\n_"), take_int(at, range.high))) {
            ranges_.clear();
            return false;
        }
        ranges_.push_back(range);
    }
    text = at;
    return true;
}

bool INT_THRESHOLD::operand(const char *&text, int &value) const
{
    unsigned number = 0;
    if (unsigned_ && take_unsigned(text, number)) {
        value = int(number);
        return true;
    }
    if (take_int(text, value))
        return true;
    if (text[0] == '\'') {
        if (!text[1] || text[2] != '\'')
            return false;
        value = static_cast<signed char>(text[1]);
        text += 3;
        return true;
    }
    if (kind_ == Bits || kind_ == Enumeration) {
        const std::string_view name = take_word(text, " \t\n+-*/%|^&<>");
        for (const Symbol &symbol : symbols_) {
            if (ascii::same(symbol.name, name)) {
                value = symbol.value;
                return true;
            }
        }
        return false;
    }
    if (*text == 'b') {
        const bool isBit = take_unsigned(++text, number);
        value = int(1u << (number & 31));
        return isBit;
    }
    const std::string_view letter = take_word(text, " \t\n+-*/%|^&<>");
    value = letter == "T";
    return letter == "T" || letter == "F";
}

bool INT_THRESHOLD::allowed(int value) const
{
    if (kind_ != Ranges || ranges_.empty())
        return true;
    return std::any_of(ranges_.begin(), ranges_.end(), [=, this](Range range) {
        return unsigned_ ? unsigned(range.low) <= unsigned(value) && unsigned(value) <= unsigned(range.high)
                         : range.low <= value && value <= range.high;
    });
}

bool INT_THRESHOLD::set_value(const char *text)
{
    if (!text) {
        update();
        return true;
    }
    int value = default_;
    if (*text) {
        parse_type();
        auto read = [this](const char *&at, int &number) { return operand(at, number); };
        if (!evaluate(text, INT_OPERATORS, '|', read, value) || !allowed(value))
            return false;
    }
    *this = value;
    return true;
}

std::string INT_THRESHOLD::number(int value) const
{
    return unsigned_ ? std::to_string(unsigned(value)) : std::to_string(value);
}

char *INT_THRESHOLD::get_value()
{
    parse_type();
    if (kind_ == Enumeration) {
        for (const Symbol &symbol : symbols_) {
            if (symbol.value == value_)
                return text_for_caller(symbol.name);
        }
    }
    if (kind_ != Bits)
        return text_for_caller(number(value_));

    std::string text;
    int rest = value_;
    for (auto symbol = symbols_.rbegin(); symbol != symbols_.rend() && (rest || text.empty()); ++symbol) {
        const bool present = symbol->value ? (rest & symbol->value) == symbol->value : value_ == 0;
        if (present) {
            text += text.empty() ? "" : " | ";
            text += symbol->name;
            rest &= ~symbol->value;
        }
    }
    if (rest || text.empty()) {
        text += text.empty() ? "" : " | ";
        text += number(rest);
    }
    return text_for_caller(text);
}

char *INT_THRESHOLD::get_symbol(unsigned index)
{
    parse_type();
    return index < symbols_.size() ? text_for_caller(symbols_[index].name) : nullptr;
}

void INT_THRESHOLD::free_symbol(void *text) { free_value(text); }

FLOAT_THRESHOLD::FLOAT_THRESHOLD(const char *name, float value, const char *comment, const char *type)
    : THRESHOLD(name, comment, type), value_(value), default_(value)
{
    parse_type();
    update();
}

float FLOAT_THRESHOLD::operator=(float value)
{
    value_ = value;
    update();
    return value_;
}

bool FLOAT_THRESHOLD::match_default() const
{
    constexpr double SAME = 2.220446049250313e-15;
    return std::abs(double(value_) - default_) < SAME;
}

void FLOAT_THRESHOLD::parse_type()
{
    while (const char *text = type_to_parse()) {
        for (text = skip(text, SEPARATORS); *text; text = skip(text, SEPARATORS)) {
            if (take_keyword(text, "unsigned"))
                continue;
            if (ranged_ || !take_keyword(text, "range")) {
                use_type(text);
                take_word(text, SEPARATORS);
                continue;
            }
            ranged_ = true;
            text = skip(text, BLANKS);
            if (*text != ':')
                continue;
            for (text = skip(text + 1, LIST_SEPARATORS); *text && *text != ':'; text = skip(text, LIST_SEPARATORS)) {
                Range range{};
                if (!take_float(text, range.low) || !(text = skip(text, " \t\n_"), take_float(text, range.high))) {
                    ranges_.clear();
                    return;
                }
                ranges_.push_back(range);
            }
        }
    }
}

bool FLOAT_THRESHOLD::set_value(const char *text)
{
    if (!text) {
        update();
        return true;
    }
    float value = default_;
    if (*text) {
        parse_type();
        if (!evaluate(text, FLOAT_OPERATORS, '+', take_float, value))
            return false;
        const bool inside = std::any_of(ranges_.begin(), ranges_.end(),
                                        [=](Range range) { return range.low <= value && value <= range.high; });
        if (!ranges_.empty() && !inside)
            return false;
    }
    *this = value;
    return true;
}

char *FLOAT_THRESHOLD::get_value() { return text_for_caller(ascii::float_text(value_)); }
