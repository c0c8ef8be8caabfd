// Arrays as text: "abc" 10, 0x20 'x' 1.5 [NAME, 3]. The text itself says how wide each item is; the element type
// matters only when an array is written.

#include <cctype>
#include <cstdlib>
#include <cstring>

#include "Base/value_text.h"

namespace value_text {

namespace {

constexpr std::string_view ITEM_SEPARATORS = " \t\n,()", NAME_ENDS = " \t\n],";
constexpr std::string_view ESCAPE_LETTERS = "abfnrtv", ESCAPE_CODES = "\a\b\f\n\r\t\v";

class ArrayReader {
public:
    ArrayReader(const ARRAY_FORM &form, unsigned char *array, int size) : form_(form), array_(array), size_(size) {}

    bool read(const char *text)
    {
        for (text = skip(text, ITEM_SEPARATORS); *text; text = skip(text, ITEM_SEPARATORS)) {
            if (!(*text == '[' ? set_group(++text) : item(text)))
                return false;
        }
        return true;
    }

private:
    int room() const { return size_ - position_; }

    template <class Value>
    bool put(Value value)
    {
        if (room() < int(sizeof(value)))
            return false;
        std::memcpy(array_ + position_, &value, sizeof(value));
        position_ += int(sizeof(value));
        return true;
    }

    // A character of a text is sign-extended when it becomes wide.
    bool put_character(char c, bool wide) { return wide ? put(char16_t(c)) : put(c); }

    void end_text(bool wide)
    {
        const int position = position_;
        put_character(0, wide);
        position_ = position; // the next text joins this one
    }

    bool set_group(const char *&text)
    {
        for (text = skip(text, " \t\n,"); *text && *text != ']'; text = skip(text, " \t\n,")) {
            unsigned index = 0;
            if (*text == '[' || (!take_unsigned(text, index) && !element_name(text, index)))
                return false;
            if (index >= unsigned(size_) / 4)
                return false;
            position_ = int(index) * 4;
            put(int32_t(1));
        }
        if (*text)
            ++text;
        return true;
    }

    bool element_name(const char *&text, unsigned &index) const
    {
        const std::string_view name = take_word(text, NAME_ENDS);
        for (index = 0; index < form_.names.size(); ++index) {
            if (ascii::same(form_.names[index], name))
                return true;
        }
        return false;
    }

    bool item(const char *&text)
    {
        const bool wide = *text == 'L';
        if (wide)
            ++text;
        if (*text == '"')
            return quoted(++text, wide);
        if (text[0] == '-' && text[1] == '-')
            return rest_of_line(text += 2, wide);
        if (*text == '\\')
            return escape(++text, wide);
        return !wide && number(text);
    }

    bool quoted(const char *&text, bool wide)
    {
        while (*text && *text != '"' && put_character(*text, wide))
            ++text;
        text += std::strcspn(text, "\"");
        if (*text)
            ++text;
        end_text(wide);
        return true;
    }

    bool rest_of_line(const char *&text, bool wide)
    {
        text = skip(text, BLANKS);
        while (*text && put_character(*text, wide))
            ++text;
        text += std::strlen(text);
        end_text(wide);
        return true;
    }

    bool escape(const char *&text, bool wide)
    {
        unsigned code = 0;
        if (const size_t letter = *text ? ESCAPE_LETTERS.find(*text) : ESCAPE_LETTERS.npos;
            letter != ESCAPE_LETTERS.npos) {
            code = static_cast<unsigned char>(ESCAPE_CODES[letter]);
            ++text;
        } else if (*text == 'x' || *text == 'u') {
            wide |= *text == 'u';
            char *end = nullptr;
            code = unsigned(std::strtoul(text + 1, &end, 16));
            if (end == text + 1)
                return false;
            text = end;
        } else if (!take_unsigned(text, code)) {
            if (!*text)
                return false;
            code = static_cast<unsigned char>(*text++);
        }
        return wide || code > 0xFF ? put(char16_t(code)) : put(static_cast<unsigned char>(code));
    }

    bool number(const char *&text)
    {
        if (*text == '\'') {
            if (!text[1] || text[2] != '\'')
                return false;
            text += 3;
            return put(int32_t(static_cast<signed char>(text[-2])));
        }
        if (text[std::strcspn(text, ". \t\n,\\'\"L()")] == '.') {
            float value = 0;
            return take_float(text, value) && put(value);
        }
        unsigned value = 0;
        return take_unsigned(text, value) && put(value);
    }

    const ARRAY_FORM &form_;
    unsigned char *array_;
    int size_;
    int position_ = 0;
};

template <class Item>
Item item_at(const unsigned char *array, int index)
{
    Item item;
    std::memcpy(&item, array + size_t(index) * sizeof(Item), sizeof(Item));
    return item;
}

// Printable runs between quotes, everything else as escapes. A wide quote has its code: \" is read as one byte.
template <class Character>
std::string write_text(const unsigned char *array, int count, const char *quote, const char *escapeFormat)
{
    while (count && !item_at<Character>(array, count - 1))
        --count;
    std::string text;
    bool open = false;
    for (int i = 0; i < count; ++i) {
        const unsigned code = item_at<Character>(array, i);
        const bool plain = (code >= ' ' && code < 127 && code != '"') || code == '\t';
        if (plain && !open)
            text += quote;
        if (!plain && open)
            text += '"';
        open = plain;
        const size_t letter = code && code < 128 ? ESCAPE_CODES.find(char(code)) : ESCAPE_CODES.npos;
        char escaped[16];
        if (plain) {
            text += char(code);
        } else if (sizeof(Character) == 1 && code == '"') {
            text += "\\\"";
        } else if (sizeof(Character) == 1 && letter != ESCAPE_CODES.npos) {
            text += {'\\', ESCAPE_LETTERS[letter]};
        } else {
            std::snprintf(escaped, sizeof(escaped), escapeFormat, code);
            text += escaped;
        }
    }
    if (count == 0)
        text.append(quote);
    if (open || count == 0)
        text += '"';
    return text;
}

std::string write_set(const unsigned char *array, const ARRAY_FORM &form, int count)
{
    std::string text;
    for (int i = 0; i < count; ++i) {
        if (item_at<int32_t>(array, i)) {
            text += text.empty() ? "[" : ", [";
            text += size_t(i) < form.names.size() ? form.names[size_t(i)] : std::to_string(i);
            text += ']';
        }
    }
    return text.empty() ? "[]" : text;
}

bool only_flags(const unsigned char *array, int count)
{
    for (int i = 0; i < count; ++i) {
        if (item_at<uint32_t>(array, i) > 1)
            return false;
    }
    return true;
}

std::string write_numbers(const unsigned char *array, const ARRAY_FORM &form, int count)
{
    std::string text;
    for (int i = 0; i < count; ++i) {
        text += text.empty() ? "" : ", ";
        const int32_t item = item_at<int32_t>(array, i);
        if (form.element == ARRAY_FORM::Float)
            text += ascii::float_text(item_at<float>(array, i));
        else
            text += form.is_unsigned ? std::to_string(uint32_t(item)) : std::to_string(item);
    }
    return text;
}

} // namespace

bool read_array(const char *text, const ARRAY_FORM &form, unsigned char *array, int size)
{
    std::vector<unsigned char> work(size_t(size) + 3);
    if (!ArrayReader(form, work.data(), size).read(text))
        return false;
    std::memcpy(array, work.data(), work.size());
    return true;
}

std::string write_array(const unsigned char *array, const ARRAY_FORM &form, int size)
{
    const int count = size / form.element_size();
    switch (form.element) {
    case ARRAY_FORM::Char: return write_text<unsigned char>(array, count, "\"", "\\x%02x");
    case ARRAY_FORM::Unicode: return write_text<char16_t>(array, count, "L\"", "\\u%04x");
    default: break;
    }
    return form.is_set && only_flags(array, count) ? write_set(array, form, count) : write_numbers(array, form, count);
}

void copy_array(const void *from, const ARRAY_FORM &form, unsigned char *array, int size)
{
    std::memset(array, 0, size_t(size) + 3);
    if (!from || size <= 0)
        return;
    size_t bytes = size_t(size);
    if (form.element == ARRAY_FORM::Char) {
        bytes = strnlen(static_cast<const char *>(from), size_t(size) - 1);
    } else if (form.element == ARRAY_FORM::Unicode) {
        const auto *text = static_cast<const unsigned char *>(from);
        int length = 0;
        while (length < size / 2 - 1 && item_at<char16_t>(text, length))
            ++length;
        bytes = size_t(length) * 2;
    }
    std::memcpy(array, from, bytes);
}

bool take_element_type(const char *&text, ARRAY_FORM &form)
{
    if (take_keyword(text, "unsigned"))
        form.is_unsigned = true;
    else if (take_keyword(text, "unicode"))
        form.element = ARRAY_FORM::Unicode;
    else if (take_keyword(text, "int"))
        form.element = ARRAY_FORM::Int;
    else if (take_keyword(text, "float"))
        form.element = ARRAY_FORM::Float;
    else
        return false;
    return true;
}

} // namespace value_text
