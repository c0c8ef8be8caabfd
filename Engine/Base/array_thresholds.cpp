// Parameters that hold an array, and lists of arrays.

#include <cstring>

#include "baselib.h"
#include "Base/value_text.h"

using namespace value_text;

namespace {

constexpr std::string_view Separators = " \t\n:";

void declaration_error(const char *format, const char *name)
{
    global_log.logger(format, name ? name : "");
    global_log.log_action(-1, LOG_ERROR, nullptr, 0);
}

} // namespace

ARRAY_THRESHOLD::ARRAY_THRESHOLD(const char *name, const void *value, int size, const char *comment, const char *type)
    : THRESHOLD(name, comment, type), m_size(size)
{
    parse_type();
    const int element = m_form.element_size();
    if (size <= 0 || size % element)
        declaration_error("ARRAY_THRESHOLD has illegal size [%s]\n", name);
    m_value.resize(size_t(m_size) + 3);
    copy_array(value, m_form, m_value.data(), m_size);
    m_default = m_value;
    update();
}

void ARRAY_THRESHOLD::parse_type()
{
    while (const char *text = type_to_parse()) {
        for (text = skip(text, Separators); *text; text = skip(text, Separators)) {
            if (take_element_type(text, m_form))
                continue;
            if (!take_keyword(text, "set")) {
                use_type(text);
                take_word(text, Separators);
                continue;
            }
            if (m_form.element == ARRAY_FORM::Unicode || m_form.element == ARRAY_FORM::Float)
                declaration_error("ARRAY_THRESHOLD set allowed with int only [%s]\n", get_name());
            m_form.element = ARRAY_FORM::Int;
            m_form.is_set = true;
            text = skip(text, Blanks);
            if (*text != ':')
                continue;
            for (text = skip(text + 1, " \t\n,"); *text && *text != ':'; text = skip(text, " \t\n,"))
                m_form.names.emplace_back(take_word(text, " \t\n,:"));
            if (m_form.names.size() > size_t(m_size) / 4)
                m_form.names.clear();
        }
    }
}

const void *ARRAY_THRESHOLD::operator=(const void *value)
{
    const std::vector<unsigned char> old = m_value; // `value` may be our own array
    const void *const source = value == m_value.data() ? old.data() : value;
    copy_array(source, m_form, m_value.data(), m_size);
    update();
    return m_value.data();
}

template <class Item>
void ARRAY_THRESHOLD::store(int index, Item value)
{
    std::memcpy(m_value.data() + size_t(index) * sizeof(value), &value, sizeof(value));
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
        m_value = m_default;
    else if (text && !read_array(text, m_form, m_value.data(), m_size))
        return false;
    update();
    return true;
}

char *ARRAY_THRESHOLD::get_value()
{
    parse_type();
    return hand_out(write_array(m_value.data(), m_form, m_size));
}

char *ARRAY_THRESHOLD::get_symbol(unsigned index)
{
    parse_type();
    return index < m_form.names.size() ? hand_out(m_form.names[index]) : nullptr;
}

void ARRAY_THRESHOLD::free_symbol(void *text) { free_value(text); }

ARRAY_THRESHOLD *ARRAY_THRESHOLD::find_by_set(const char *name, unsigned &index, unsigned length)
{
    static std::string_view wanted;
    static ARRAY_THRESHOLD *found;
    static unsigned found_index;
    wanted = {name, length ? length : std::strlen(name)};
    found = nullptr;
    global_call([](ARRAY_THRESHOLD *array) {
        array->parse_type();
        const auto &names = array->m_form.names;
        for (unsigned i = 0; i < names.size() && !found; ++i) {
            if (same_word(names[i], wanted)) {
                found = array;
                found_index = i;
            }
        }
    });
    if (found)
        index = found_index;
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
    if (m_arrays->m_owner)
        m_arrays->m_owner->update();
}

char *ARRAY_IT::get_value()
{
    const ARRAY *array = **this;
    ARRAY_FORM form = m_arrays->m_form;
    form.names.clear();
    return array ? hand_out(write_array(array->m_data.data(), form, m_arrays->m_size)) : nullptr;
}

bool ARRAY_IT::set_value(const char *text)
{
    if (text && !*text)
        return set_raw(nullptr);
    if (text) {
        ARRAY *array = **this;
        if (!array || !read_array(text, m_arrays->m_form, array->m_data.data(), m_arrays->m_size))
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
        copy_array(data, m_arrays->m_form, array->m_data.data(), m_arrays->m_size);
    else
        delete static_cast<ARRAY *>(remove());
    changed();
    return true;
}

ARRAY_LIST_THRESHOLD::ARRAY_LIST_THRESHOLD(const char *name, ARRAY_LIST *none, int element_size, const char *comment,
                                           const char *type)
    : THRESHOLD(name, comment, type), m_list(element_size)
{
    m_list.m_owner = this;
    parse_type();
    *this = none;
}

void ARRAY_LIST_THRESHOLD::parse_type()
{
    while (const char *text = type_to_parse()) {
        for (text = skip(text, Separators); *text; text = skip(text, Separators)) {
            if (!take_element_type(text, m_list.m_form)) {
                use_type(text);
                take_word(text, Separators);
            }
        }
    }
}

ARRAY_LIST_THRESHOLD::operator const ARRAY_LIST *()
{
    parse_type();
    return &m_list;
}

void ARRAY_LIST_THRESHOLD::operator=(const ARRAY_LIST *none)
{
    clear();
    if (none)
        declaration_error("Assigning not NULL to an ARRAY_LIST [%s]\n", get_name());
}

void ARRAY_LIST_THRESHOLD::clear()
{
    m_list.clear();
    update();
}

bool ARRAY_LIST_THRESHOLD::add_raw(const void *data)
{
    parse_type();
    auto *array = new (std::nothrow) ARRAY(m_list.m_size);
    if (!array)
        return false;
    copy_array(data, m_list.m_form, array->m_data.data(), m_list.m_size);
    SLIST_ITERATOR(&m_list).append_at_end(array);
    update();
    return true;
}

bool ARRAY_LIST_THRESHOLD::add_value(const char *text)
{
    parse_type();
    if (text && *text) {
        std::vector<unsigned char> bytes(size_t(m_list.m_size) + 3);
        if (!read_array(text, m_list.m_form, bytes.data(), m_list.m_size))
            return false;
        auto *array = new ARRAY(m_list.m_size);
        array->m_data = bytes;
        SLIST_ITERATOR(&m_list).append_at_end(array);
    } else if (text) {
        m_list.clear();
    }
    update();
    return true;
}
