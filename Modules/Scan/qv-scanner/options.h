// The settings of a SANE device by their names. Devices differ in what they have, and setting one can change which
// others are active: nothing is remembered here.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <sane/sane.h>
#include <string>
#include <string_view>
#include <vector>

// Names are compared but for the case of their letters, which no locale of the host changes.
constexpr bool is_same_letter(char a, char b)
{
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; };
    return lower(a) == lower(b);
}
inline bool is_same(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), is_same_letter);
}

class Options {
public:
    explicit Options(SANE_Handle device) : device_(device) {}

    struct Option {
        SANE_Int number;
        const SANE_Option_Descriptor *about;
    };
    // The first of these names that the device has and that counts now.
    std::optional<Option> find(std::initializer_list<const char *> names) const;

    double value(const Option &option) const;
    std::string text(const Option &option) const;
    // The nearest value that the option allows.
    SANE_Status set(const Option &option, double value) const;
    // As people write it: yes, 300, 12.5, Color.
    SANE_Status set(const Option &option, const std::string &text) const;

    static double smallest(const Option &option);
    static double largest(const Option &option);
    // What a number is rounded to.
    static double nearest(const Option &option, double value);
    static std::vector<std::string> choices(const Option &option); // of a text

private:
    SANE_Status control(const Option &option, SANE_Action action, void *value) const;

    SANE_Handle device_;
};
