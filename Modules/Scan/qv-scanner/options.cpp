/*
 * Finds, reads and sets the options of a SANE device. find asks the device anew and gives an
 * Option, whose number and descriptor the other methods work with. Numbers pass through double
 * both ways, whatever type the device keeps, and nearest fits them to the range or list before
 * they are written. Texts from people are turned by the option's type into a switch, a number or
 * one of the device's own choices.
 */
#include "options.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "failure.h"
#include "sane_status.h"

namespace {

bool is_number(const SANE_Option_Descriptor &about)
{
    return about.type == SANE_TYPE_BOOL || about.type == SANE_TYPE_INT || about.type == SANE_TYPE_FIXED;
}

double as_double(const SANE_Option_Descriptor &about, SANE_Word word)
{
    return about.type == SANE_TYPE_FIXED ? SANE_UNFIX(word) : word;
}

// The first word of a SANE list is its count, so the values start at 1. Sorting lets front and
// back be the smallest and the largest.
std::vector<double> listed_numbers(const SANE_Option_Descriptor &about)
{
    std::vector<double> numbers;
    if (about.constraint_type == SANE_CONSTRAINT_WORD_LIST)
        for (SANE_Word i = 1; i <= about.constraint.word_list[0]; ++i)
            numbers.push_back(as_double(about, about.constraint.word_list[i]));
    std::sort(numbers.begin(), numbers.end());
    return numbers;
}

} // namespace

std::optional<Options::Option> Options::find(std::initializer_list<const char *> names) const
{
    // Option 0 holds the number of options, itself included, so the others run from 1 to count -
    // 1.
    SANE_Int count = 0;
    if (sane_control_option(device_, 0, SANE_ACTION_GET_VALUE, &count, nullptr) != SANE_STATUS_GOOD)
        return {};
    // Names are the outer loop: the order of the caller's names decides, not that of the device.
    for (const char *name : names)
        for (SANE_Int i = 1; i < count; ++i) {
            const SANE_Option_Descriptor *const about = sane_get_option_descriptor(device_, i);
            if (about && about->name && SANE_OPTION_IS_ACTIVE(about->cap) && is_same(about->name, name))
                return Option{i, about};
        }
    return {};
}

SANE_Status Options::control(const Option &option, SANE_Action action, void *value) const
{
    return sane_control_option(device_, option.number, action, value, nullptr);
}

double Options::value(const Option &option) const
{
    // An option may hold a whole array; reading it would then write beyond the one word below.
    if (!is_number(*option.about) || option.about->size != SANE_Int(sizeof(SANE_Word)))
        throw Failure(VSC_REFUSED, option.about->name);
    SANE_Word word = 0;
    check(control(option, SANE_ACTION_GET_VALUE, &word), option.about->name);
    return as_double(*option.about, word);
}

std::string Options::text(const Option &option) const
{
    if (option.about->type != SANE_TYPE_STRING)
        throw Failure(VSC_REFUSED, option.about->name);
    // One byte more than the device writes keeps an end even behind a full buffer, and c_str cuts
    // off what follows the first zero.
    std::string text(size_t(option.about->size) + 1, '\0');
    check(control(option, SANE_ACTION_GET_VALUE, text.data()), option.about->name);
    return text.c_str();
}

double Options::smallest(const Option &option)
{
    const SANE_Option_Descriptor &about = *option.about;
    if (about.constraint_type == SANE_CONSTRAINT_RANGE)
        return as_double(about, about.constraint.range->min);
    const std::vector<double> listed = listed_numbers(about);
    return listed.empty() ? 0 : listed.front();
}

double Options::largest(const Option &option)
{
    const SANE_Option_Descriptor &about = *option.about;
    if (about.constraint_type == SANE_CONSTRAINT_RANGE)
        return as_double(about, about.constraint.range->max);
    const std::vector<double> listed = listed_numbers(about);
    return listed.empty() ? 0 : listed.back();
}

double Options::nearest(const Option &option, double value)
{
    const SANE_Option_Descriptor &about = *option.about;
    if (about.constraint_type == SANE_CONSTRAINT_RANGE) {
        const double low = smallest(option), step = as_double(about, about.constraint.range->quant);
        value = std::clamp(value, low, std::max(low, largest(option)));
        // Steps count from low: from 50 in steps of 25, 310 is 10.4 steps, rounded to 10, which is
        // 300. From 0 to 100 in steps of 40, 100 rounds up to 120, and min brings it back to 100.
        return step > 0 ? std::min(low + std::round((value - low) / step) * step, largest(option)) : value;
    }
    const std::vector<double> listed = listed_numbers(about);
    if (listed.empty())
        return value;
    // Of two equally near the smaller wins, as the list is sorted: 150 between 100 and 200 gives
    // 100.
    return *std::min_element(listed.begin(), listed.end(),
                             [&](double a, double b) { return std::abs(a - value) < std::abs(b - value); });
}

std::vector<std::string> Options::choices(const Option &option)
{
    std::vector<std::string> texts;
    if (option.about->constraint_type == SANE_CONSTRAINT_STRING_LIST)
        for (const SANE_String_Const *text = option.about->constraint.string_list; *text; ++text)
            texts.emplace_back(*text);
    return texts;
}

SANE_Status Options::set(const Option &option, double value) const
{
    if (!is_number(*option.about) || option.about->size != SANE_Int(sizeof(SANE_Word)))
        return SANE_STATUS_INVAL;
    value = nearest(option, value);
    SANE_Word word = option.about->type == SANE_TYPE_FIXED ? SANE_FIX(value) : SANE_Word(std::lround(value));
    return control(option, SANE_ACTION_SET_VALUE, &word);
}

SANE_Status Options::set(const Option &option, const std::string &text) const
{
    switch (option.about->type) {
    case SANE_TYPE_BUTTON: return control(option, SANE_ACTION_SET_VALUE, nullptr);
    case SANE_TYPE_BOOL: {
        // An empty text means yes, so a switch named in the settings file without a value is
        // turned on.
        for (const char *yes : {"yes", "true", "on", "1", ""})
            if (is_same(text, yes))
                return set(option, 1.0);
        for (const char *no : {"no", "false", "off", "0"})
            if (is_same(text, no))
                return set(option, 0.0);
        return SANE_STATUS_INVAL;
    }
    case SANE_TYPE_STRING: {
        std::string value = text;
        for (const std::string &choice : choices(option)) // as the device writes it
            if (is_same(choice, text))
                value = choice;
        // The size counts the closing zero: 8 has room for Flatbed but not for a longer word.
        if (value.size() >= size_t(option.about->size))
            return SANE_STATUS_INVAL;
        value.resize(size_t(option.about->size));
        return control(option, SANE_ACTION_SET_VALUE, value.data());
    }
    case SANE_TYPE_INT:
    case SANE_TYPE_FIXED: {
        double number = 0;
        const char *const end = text.data() + text.size();
        const auto read = std::from_chars(text.data(), end, number);
        // The whole text has to be a number: 300dpi stops at the d and is refused.
        return read.ec == std::errc() && read.ptr == end ? set(option, number) : SANE_STATUS_INVAL;
    }
    default: return SANE_STATUS_INVAL;
    }
}
