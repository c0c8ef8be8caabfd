/*
 * Builds texts and characters by hand and leaves numbers to snprintf. format_wide copies plain
 * characters and makes a Conversion at each percent sign, which moves the format pointer behind
 * itself, takes its values from the shared list and leaves its text in result. The conversion
 * rebuilds flags, width and precision as a narrow format in text_ and keeps the length letters
 * apart in length_.
 */
#include "Display/wide_format.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "Ground/wide_text.h"

namespace {

// One conversion, such as "%-8ld", with its value taken from the list.
class Conversion {
public:
    // Moves behind the conversion.
    Conversion(const char16_t *&format, va_list &values) : text_("%")
    {
        // A star is replaced by its number: "%*d" with 6 becomes "%6d", and with -6 "%-6d", which
        // aligns to the left.
        while (*++format && std::u16string_view(u"-+ #0123456789.*'").find(*format) != std::u16string_view::npos)
            if (*format == u'*')
                add_number(va_arg(values, int));
            else
                text_ += char(*format);
        for (; *format == u'h' || *format == u'l' || *format == u'z' || *format == u'j' || *format == u't'; ++format)
            length_ += char(*format);
        if (*format)
            convert(char(*format++), values);
    }

    std::u16string result;

private:
    void add_number(int number)
    {
        if (number < 0 && text_.back() == '.')
            text_.pop_back(); // as if there were no precision
        else
            text_ += std::to_string(number);
    }

    // With a precision the text need not end.
    template <class Letter>
    std::basic_string_view<Letter> cut(const Letter *text) const
    {
        // "%.3s" reads at most three characters, "%.s" none. The limit is tested before the
        // character, so nothing behind it is read.
        const size_t point = text_.find('.');
        const size_t most = point == text_.npos ? SIZE_MAX : std::strtoul(&text_[point + 1], nullptr, 10);
        size_t length = 0;
        while (length < most && text[length])
            ++length;
        return {text, length};
    }

    void fill_to_width()
    {
        // The search stops at the point, so "%.3s" has width 0. "%-6s" with "abc" gets three
        // spaces behind it, "%6s" three in front.
        const size_t digits = std::min(text_.find_first_of("123456789."), text_.size());
        const size_t width = std::strtoul(&text_[digits], nullptr, 10);
        if (width > result.size())
            result.insert(text_.find('-') == text_.npos ? 0 : result.size(), width - result.size(), u' ');
    }

    template <class Value>
    void print(std::string_view type, Value value)
    {
        char out[512];
        text_ += type;
        std::snprintf(out, sizeof out, text_.c_str(), value);
        result = from_utf8(out);
    }

    void convert(char type, va_list &values)
    {
        // The first six letters are the integer types, hence the tests for less than 6, which npos
        // does not pass.
        const std::string_view types = "diouxXeEfFgGaAp";
        const bool isLong = !length_.empty() && length_[0] != 'h';
        if (type == 's' && length_ != "h") {
            const auto *text = va_arg(values, const char16_t *);
            result = cut(text ? text : u"(null)");
            fill_to_width();
        } else if (type == 's') {
            const auto *text = va_arg(values, const char *);
            result = from_utf8(cut(text ? text : "(null)"));
            fill_to_width();
        } else if (type == 'c') {
            result = char16_t(va_arg(values, int));
        } else if (type == '%') {
            result = u"%";
        } else if (type == 'p') {
            print("p", va_arg(values, void *));
        } else if (types.find(type) < 6 && isLong) {
            print(std::string("ll") + type, va_arg(values, long long));
        } else if (types.find(type) < 6) {
            print(length_ + type, va_arg(values, int));
        } else if (types.find(type) != types.npos) {
            print(std::string(1, type), va_arg(values, double));
        }
    }

    std::string text_, length_;
};

} // namespace

std::u16string format_wide(const char16_t *format, va_list values)
{
    // The copy leaves the caller's list as it was. It is also a true va_list that Conversion can
    // take by reference, which a parameter is not where va_list is an array.
    va_list own;
    va_copy(own, values);
    std::u16string text;
    while (*format)
        if (*format == u'%')
            text += Conversion(format, own).result;
        else
            text += *format++;
    va_end(own);
    return text;
}
