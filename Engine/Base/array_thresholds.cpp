// Parameters that hold an array, and lists of arrays.

#include <cstring>

#include "Base/value_text.h"
#include "qvkit/baselib.h"

using namespace value_text;

namespace {

constexpr std::string_view SEPARATORS = " \t\n:";

void declaration_error(const char *format, const char *name)
{
    global_log.logger(format, name ? name : "");
    global_log.log_action(-1, LOG_ERROR, nullptr, 0);
}

} // namespace

ARRAY_THRESHOLD::ARRAY_THRESHOLD(const char *name, const void *value, int size, const char *comment, const char *type)
    : THRESHOLD(name, comment, type), size_(size)
{
    parse_type();
    const int element = form_.element_size();
    if (size <= 0 || size % element)
        declaration_error("ARRAY_THRESHOLD has illegal size [%s]\n", name);
    value_.resize(size_t(size_) + 3);
    copy_array(value, form_, value_.data(), size_);
    default_ = value_;
    update();
}

void ARRAY_THRESHOLD::parse_type()
{
    while (const char *text = type_to_parse()) {
        for (text = skip(text, SEPARATORS); *text; text = skip(text, SEPARATORS)) {
            if (take_element_type(text, form_))
                continue;
            if (!take_keyword(text, "set")) {
                use_type(text);
                take_word(text, SEPARATORS);
                continue;
            }
            if (form_.element == ARRAY_FORM::Unicode || form_.element == ARRAY_FORM::Float)
                declaration_error("ARRAY_THRESHOLD set allowed with int only [%s]\n", get_name());
            form_.element = ARRAY_FORM::Int;
            form_.is_set = true;
            text = skip(text, BLANKS);
            if (*text != ':')
                continue;
            for (text = skip(text + 1, " \t\n,"); *text && *text != ':'; text = skip(text, " \t\n,"))
                form_.names.emplace_back(take_word(text, " \t\n,:"));
            if (form_.names.size() > size_t(size_) / 4)
                form_.names.clear();
        }
    }
}

const void *ARRAY_THRESHOLD::operator=(const void *value)
{
    const std::vector<unsigned char> old = value_; // `value` may be our own array
    const void *const source = value == value_.data() ? old.data() : value;
    copy_array(source, form_, value_.data(), size_);
    update();
    return value_.data();
}

template <class Item>
void ARRAY_THRESHOLD::store(int index, Item value)
{
    std::memcpy(value_.data() + size_t(index) * sizeof(value), &value, sizeof(value));
    update();
}

void ARRAY_THRESHOLD::set_char(int index, char value) { store(index, value); }
void ARRAY_THRESHOLD::set_wchar_t(int index, char16_t value) { store(index, value); }
void ARRAY_THRESHOLD::set_int(int index, int value) { store(index, value); }
void ARRAY_THRESHOLD::set_float(int index, float value) { store(index, value); }

bool ARRAY_THRESHOLD::set_value(const char *text)
{
    parse_type();
    if (text && !*text)
        value_ = default_;
    else if (text && !read_array(text, form_, value_.data(), size_))
        return false;
    update();
    return true;
}

char *ARRAY_THRESHOLD::get_value()
{
    parse_type();
    return text_for_caller(write_array(value_.data(), form_, size_));
}

char *ARRAY_THRESHOLD::get_symbol(unsigned index)
{
    parse_type();
    return index < form_.names.size() ? text_for_caller(form_.names[index]) : nullptr;
}

void ARRAY_THRESHOLD::free_symbol(void *text) { free_value(text); }

ARRAY_THRESHOLD *ARRAY_THRESHOLD::find_by_set(const char *name, unsigned &index, unsigned length)
{
    static std::string_view wanted;
    static ARRAY_THRESHOLD *found;
    static unsigned foundIndex;
    wanted = {name, length ? length : std::strlen(name)};
    found = nullptr;
    global_call([](ARRAY_THRESHOLD *array) {
        array->parse_type();
        const auto &names = array->form_.names;
        for (unsigned i = 0; i < names.size() && !found; ++i) {
            if (ascii::same(names[i], wanted)) {
                found = array;
                foundIndex = i;
            }
        }
    });
    if (found)
        index = foundIndex;
    return found;
}

ARRAY_LIST::~ARRAY_LIST() { clear(); }

void ARRAY_LIST::clear()
{
    for (SLIST_ITERATOR each(this); !each.at_end();)
        delete static_cast<ARRAY *>(each.remove());
}

void ARRAY_IT::changed()
{
    if (arrays_->owner_)
        arrays_->owner_->update();
}

char *ARRAY_IT::get_value()
{
    const ARRAY *array = **this;
    ARRAY_FORM form = arrays_->form_;
    form.names.clear();
    return array ? text_for_caller(write_array(array->data_.data(), form, arrays_->size_)) : nullptr;
}

bool ARRAY_IT::set_value(const char *text)
{
    if (text && !*text)
        return set_raw(nullptr);
    if (text) {
        ARRAY *array = **this;
        if (!array || !read_array(text, arrays_->form_, array->data_.data(), arrays_->size_))
            return false;
    }
    changed();
    return true;
}

bool ARRAY_IT::set_raw(const void *data)
{
    ARRAY *array = **this;
    if (!array)
        return false;
    if (data)
        copy_array(data, arrays_->form_, array->data_.data(), arrays_->size_);
    else
        delete static_cast<ARRAY *>(remove());
    changed();
    return true;
}

ARRAY_LIST_THRESHOLD::ARRAY_LIST_THRESHOLD(const char *name, ARRAY_LIST *none, int elementSize, const char *comment,
                                           const char *type)
    : THRESHOLD(name, comment, type), list_(elementSize)
{
    list_.owner_ = this;
    parse_type();
    *this = none;
}

void ARRAY_LIST_THRESHOLD::parse_type()
{
    while (const char *text = type_to_parse()) {
        for (text = skip(text, SEPARATORS); *text; text = skip(text, SEPARATORS)) {
            if (!take_element_type(text, list_.form_)) {
                use_type(text);
                take_word(text, SEPARATORS);
            }
        }
    }
}

ARRAY_LIST_THRESHOLD::operator const ARRAY_LIST *()
{
    parse_type();
    return &list_;
}

void ARRAY_LIST_THRESHOLD::operator=(const ARRAY_LIST *none)
{
    clear();
    if (none)
        declaration_error("Assigning not NULL to an ARRAY_LIST [%s]\n", get_name());
}

void ARRAY_LIST_THRESHOLD::clear()
{
    list_.clear();
    update();
}

bool ARRAY_LIST_THRESHOLD::add_raw(const void *data)
{
    parse_type();
    auto *array = new (std::nothrow) ARRAY(list_.size_);
    if (!array)
        return false;
    copy_array(data, list_.form_, array->data_.data(), list_.size_);
    SLIST_ITERATOR(&list_).append_at_end(array);
    update();
    return true;
}

bool ARRAY_LIST_THRESHOLD::add_value(const char *text)
{
    parse_type();
    if (text && *text) {
        std::vector<unsigned char> bytes(size_t(list_.size_) + 3);
        if (!read_array(text, list_.form_, bytes.data(), list_.size_))
            return false;
        auto *array = new ARRAY(list_.size_);
        array->data_ = bytes;
        SLIST_ITERATOR(&list_).append_at_end(array);
    } else if (text) {
        list_.clear();
    }
    update();
    return true;
}
